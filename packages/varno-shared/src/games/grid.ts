/** Grids whose cells are numbered row by row from 0. */

export type Grid = { rows: number; columns: number };

/** How far a step leads: rows down, columns to the right. */
export type Step = readonly [down: number, right: number];

export const chessboard: Grid = { rows: 8, columns: 8 };

/** One of each pair of opposite directions: enough to find every line of equal cells. */
export const lineSteps: readonly Step[] = [
  [0, 1],
  [1, 0],
  [1, 1],
  [1, -1],
];

export const neighbourSteps: readonly Step[] = [
  [-1, -1],
  [-1, 0],
  [-1, 1],
  [0, -1],
  [0, 1],
  [1, -1],
  [1, 0],
  [1, 1],
];

/** The cells one comes to by repeating a step, up to the edge; the cell itself is not among them. */
export function cellsAlong({ rows, columns }: Grid, cell: number, [down, right]: Step): number[] {
  const cells: number[] = [];
  let row = Math.floor(cell / columns) + down;
  let column = (cell % columns) + right;
  while (row >= 0 && row < rows && column >= 0 && column < columns) {
    cells.push(row * columns + column);
    row += down;
    column += right;
  }
  return cells;
}
