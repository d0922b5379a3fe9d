/*
 * Plays four in a row on a grid that keeps only the discs and whose turn it is. Whether the game
 * is over is worked out from the discs at each call, and moves, turn and result all rest on that
 * one answer. A move gives a new state and leaves the old one as it was.
 */
import type { TwoPlayerMove } from '../rules/games.ts';
import {
  needTurn,
  type OpenGameRules,
  otherPlayer,
  type RulesResult,
  refusedMove,
  type Seat,
} from './game-rules.ts';
import { cellsAlong, type Grid, lineSteps } from './grid.ts';

const frame: Grid = { rows: 6, columns: 7 };

export type FourInARowState = {
  kind: 'four';
  /** Row 0 is the bottom one. */
  grid: (Seat | null)[][];
  turn: Seat;
};

type FourInARowMove = TwoPlayerMove<'four'>;

/** The first line of four, as cells numbered row by row from the bottom left. */
export function fourInARowLine({ grid }: FourInARowState): { cells: number[]; seat: Seat } | null {
  // Flattened, a disc's index is row * 7 + column, the same number that `cellsAlong` uses.
  const discs = grid.flat();
  for (const [cell, seat] of discs.entries()) {
    if (seat === null) continue;
    for (const step of lineSteps) {
      // Near an edge fewer than four cells come back: from cell 5 to the right only 5 and 6, hence
      // the check of the length.
      const cells = [cell, ...cellsAlong(frame, cell, step).slice(0, 3)];
      if (cells.length === 4 && cells.every((other) => discs[other] === seat)) return { cells, seat };
    }
  }
  return null;
}

export function fourInARowResult(state: FourInARowState): RulesResult | null {
  const line = fourInARowLine(state);
  // The line must be looked for first, since the last disc can fill the frame and win at once.
  if (line) return { outcome: 'win', winner: line.seat, reason: 'line' };
  const full = !state.grid.flat().includes(null);
  return full ? { outcome: 'draw', winner: null, reason: 'full' } : null;
}

/** The columns that take another disc. */
export function fourInARowColumns(state: FourInARowState): FourInARowMove[] {
  if (fourInARowResult(state)) return [];
  // Discs stack from the bottom, so a column has room exactly while its top cell is empty.
  const topRow = state.grid.at(-1) ?? [];
  return topRow.flatMap((disc, col) => (disc === null ? { col } : []));
}

function apply(state: FourInARowState, { col }: FourInARowMove, seat: Seat): FourInARowState {
  if (fourInARowResult(state)) throw refusedMove('finished');
  needTurn(state, seat);
  // The lowest empty cell takes the disc. A column outside the frame gives undefined, not null,
  // and so is refused like a full one.
  const landing = state.grid.findIndex((row) => row[col] === null);
  if (landing === -1) throw refusedMove('illegal');
  // Only the landing row is copied; the old and the new state share the others, so rows must not
  // be changed in place.
  const grid = state.grid.map((row, index) => (index === landing ? row.with(col, seat) : row));
  return { ...state, grid, turn: otherPlayer(seat) };
}

export const fourInARowRules: OpenGameRules<FourInARowState, FourInARowMove> = {
  kind: 'four',
  initial: () => ({
    kind: 'four',
    grid: Array.from({ length: frame.rows }, () => Array.from({ length: frame.columns }, () => null)),
    turn: 0,
  }),
  toMove: (state) => (fourInARowResult(state) ? null : state.turn),
  apply,
  legalMoves: fourInARowColumns,
  result: fourInARowResult,
  view: (state) => state,
};
