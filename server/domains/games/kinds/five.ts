/*
 * Holds the rules of five in a row on 225 cells, where `apply` answers a new state and `result`
 * reads the outcome from it.
 */
import { type FiveInARowState, findFiveInARow } from '#shared/games/boards.ts';
import { type GameRules, needTurn, otherPlayer, refusedMove, type Seat } from '#shared/games/game-rules.ts';
import type { GameBoards } from '#shared/records/games.ts';
import type { TwoPlayerMove } from '#shared/rules/games.ts';

type State = FiveInARowState & { turn: Seat };

export const fiveRules: GameRules<State, TwoPlayerMove<'five'>, GameBoards['five']> = {
  kind: 'five',
  initial: () => ({ board: Array.from({ length: 225 }, () => null), last: null, turn: 0 }),
  toMove: ({ turn }) => turn,
  apply: (state, { cell }, seat) => {
    needTurn(state, seat);
    // A cell outside the board reads as undefined, which is not null either, so it is refused
    // before `with` could throw.
    if (state.board[cell] !== null) throw refusedMove('illegal');
    return { board: state.board.with(cell, seat), last: cell, turn: otherPlayer(seat) };
  },
  // `apply` has already passed the turn on: after a line by seat 0, `turn` is 1 and the winner is
  // 0.
  result: (state) => {
    // Only the latest stone can have made a line.
    const winner = otherPlayer(state.turn);
    if (findFiveInARow(state).length > 0) return { outcome: 'win', winner, reason: 'line' };
    return state.board.includes(null) ? null : { outcome: 'draw', winner: null, reason: 'full' };
  },
  view: ({ board, last }) => ({ board, last }),
};
