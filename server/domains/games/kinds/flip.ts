/*
 * Plays on 64 cells, where a placed disc has to turn at least one other. `flipCaptures` decides
 * both whether a move is allowed and which discs change, so `apply` and `result` cannot disagree
 * about it.
 */
import { countFlipDiscs, flipCaptures } from '#shared/games/boards.ts';
import {
  type GameRules,
  needTurn,
  otherPlayer,
  refusedMove,
  resultByCount,
  type Seat,
} from '#shared/games/game-rules.ts';
import type { GameBoards } from '#shared/records/games.ts';
import type { TwoPlayerMove } from '#shared/rules/games.ts';

type State = GameBoards['flip'] & { turn: Seat };

const firstDiscs = new Map<number, Seat>([
  [27, 1],
  [28, 0],
  [35, 0],
  [36, 1],
]);

const canPlace = (board: State['board'], seat: Seat) =>
  board.some((_, cell) => flipCaptures(board, cell, seat).length > 0);

export const flipRules: GameRules<State, TwoPlayerMove<'flip'>, GameBoards['flip']> = {
  kind: 'flip',
  initial: () => ({ board: Array.from({ length: 64 }, (_, cell) => firstDiscs.get(cell) ?? null), turn: 0 }),
  toMove: ({ turn }) => turn,
  apply: (state, move, seat) => {
    needTurn(state, seat);
    const { board } = state;
    const turn = otherPlayer(seat);
    if (move.type === 'pass') {
      // Passing is a move of its own, allowed only to a seat that cannot place, so nobody can skip
      // a turn by choice.
      if (canPlace(board, seat)) throw refusedMove('illegal');
      return { board, turn };
    }
    const turned = flipCaptures(board, move.cell, seat);
    if (turned.length === 0) throw refusedMove('illegal');
    // The placed cell goes in too, as `turned` holds just the captured ones.
    const own = new Set([move.cell, ...turned]);
    return { board: board.map((disc, cell) => (own.has(cell) ? seat : disc)), turn };
  },
  // One seat being stuck does not end the game, since it can pass; both have to be.
  result: ({ board }) =>
    canPlace(board, 0) || canPlace(board, 1) ? null : resultByCount(countFlipDiscs(board), 'score'),
  view: ({ board }) => ({ board }),
};
