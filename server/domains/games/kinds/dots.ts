/*
 * Lets two players draw lines on a grid and gives each closed box to whoever drew its last side.
 * `apply` marks the line, looks for newly closed boxes and from them decides who moves next.
 * `result` needs only the owners of the boxes.
 */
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

type State = GameBoards['dots'] & { turn: Seat };

/** Boxes in a row and in a column. */
const SIZE = 4;

const grid = <Value>(rows: number, columns: number, value: Value): Value[][] =>
  Array.from({ length: rows }, () => Array.from({ length: columns }, () => value));

/**
 * Top, bottom, left and right: box 0, 0 needs `h` at 0, 0 and 1, 0, and `v` at 0, 0 and 0, 1.
 */
const isClosed = ({ h, v }: Pick<State, 'h' | 'v'>, r: number, c: number) =>
  h[r]?.[c] === true && h[r + 1]?.[c] === true && v[r]?.[c] === true && v[r]?.[c + 1] === true;

/** Whoever closes a box goes on. */
export const dotsRules: GameRules<State, TwoPlayerMove<'dots'>, GameBoards['dots']> = {
  kind: 'dots',
  // Four boxes in a row need five lines across that direction, hence the one extra row in `h` and
  // column in `v`.
  initial: () => ({
    h: grid(SIZE + 1, SIZE, false),
    v: grid(SIZE, SIZE + 1, false),
    boxes: grid(SIZE, SIZE, null),
    turn: 0,
  }),
  toMove: ({ turn }) => turn,
  apply: (state, { dir, r, c }, seat) => {
    needTurn(state, seat);
    // The format of a move also lets through lines that lead off the grid.
    if (state[dir][r]?.[c] !== false) throw refusedMove('illegal');
    const lines = { ...state, [dir]: state[dir].with(r, state[dir][r].with(c, true)) };
    // A box keeps its first owner, and one line can close two at once.
    const boxes = state.boxes.map((row, y) =>
      row.map((owner, x) => (owner === null && isClosed(lines, y, x) ? seat : owner)),
    );
    // An open box joins as an empty text and an owned one as 0 or 1, so the texts differ exactly
    // when a box was closed.
    const hasClosed = boxes.flat().join() !== state.boxes.flat().join();
    return { ...lines, boxes, turn: hasClosed ? seat : otherPlayer(seat) };
  },
  result: ({ boxes }) => {
    const owners = boxes.flat();
    const count = (seat: Seat) => owners.filter((owner) => owner === seat).length;
    // Sixteen boxes can also end 8 to 8.
    return owners.includes(null) ? null : resultByCount([count(0), count(1)], 'boxes');
  },
  view: ({ h, v, boxes }) => ({ h, v, boxes }),
};
