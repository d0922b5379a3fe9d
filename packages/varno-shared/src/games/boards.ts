/** What boards ask of their games: Noughts & Crosses, Five in a Row, Flip and Hidden Fleet. */
import { otherPlayer, type Seat } from './game-rules.ts';
import { cellsAlong, chessboard, type Grid, lineSteps, neighbourSteps } from './grid.ts';

export type XoMark = '' | 'X' | 'O';

const xoLines = [
  [0, 1, 2],
  [3, 4, 5],
  [6, 7, 8],
  [0, 3, 6],
  [1, 4, 7],
  [2, 5, 8],
  [0, 4, 8],
  [2, 4, 6],
] as const;

/** The first line of three equal marks on the 3 x 3 grid, if there is one. */
export const xoWinningLine = (cells: readonly XoMark[]): readonly number[] =>
  xoLines.find(([a, b, c]) => cells[a] && cells[a] === cells[b] && cells[a] === cells[c]) ?? [];

const fiveInARowGrid: Grid = { rows: 15, columns: 15 };
const fleetGrid: Grid = { rows: 10, columns: 10 };

export type FiveInARowState = {
  board: (Seat | null)[];
  /** The cell of the latest stone. */
  last: number | null;
};

/** The line of exactly five through the latest stone, in rising order; longer lines do not win. */
export function findFiveInARow({ board, last }: FiveInARowState): number[] {
  const seat = last === null ? null : (board[last] ?? null);
  if (last === null || seat === null) return [];
  for (const [down, right] of lineSteps) {
    const line = [last];
    for (const sign of [1, -1]) {
      const ray = cellsAlong(fiveInARowGrid, last, [down * sign, right * sign]);
      const end = ray.findIndex((cell) => board[cell] !== seat);
      line.push(...ray.slice(0, end === -1 ? ray.length : end));
    }
    if (line.length === 5) return line.toSorted((a, b) => a - b);
  }
  return [];
}

export type FlipBoard = readonly (Seat | null)[];

/** The discs that a new one would turn over; a placement that turns none is not allowed. */
export function flipCaptures(board: FlipBoard, cell: number, seat: Seat): number[] {
  if (board[cell] !== null) return [];
  return neighbourSteps.flatMap((step) => {
    const ray = cellsAlong(chessboard, cell, step);
    const end = ray.findIndex((other) => board[other] !== otherPlayer(seat));
    const closing = ray[end];
    return closing !== undefined && board[closing] === seat ? ray.slice(0, end) : [];
  });
}

export function countFlipDiscs(board: FlipBoard): [number, number] {
  const count = (seat: Seat) => board.filter((disc) => disc === seat).length;
  return [count(0), count(1)];
}

/** The cells of a new ship, across (`h`) or down (`v`), or null where it does not fit. Ships may touch. */
export function fleetPlacement(
  ships: readonly { cells: readonly number[] }[],
  cell: number,
  dir: 'h' | 'v',
  size: number,
): number[] | null {
  if (!Number.isInteger(cell) || cell < 0 || cell > 99) return null;
  const ray = cellsAlong(fleetGrid, cell, dir === 'h' ? [0, 1] : [1, 0]);
  const cells = [cell, ...ray].slice(0, size);
  const overlaps = ships.some((ship) => ship.cells.some((taken) => cells.includes(taken)));
  return cells.length < size || overlaps ? null : cells;
}
