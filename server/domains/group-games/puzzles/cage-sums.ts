/**
 * Cage Sums: a square whose rows and columns hold each number once, and whose cages each make a target with one
 * operator. Cells are numbered row by row.
 */
import type { Cage } from '#shared/records/group-games.ts';
import type { CagesSize } from '#shared/vocabulary/games.ts';
import { below, oneOf, type Random, shuffled } from '../public/chance.ts';

const LARGEST_CAGE = 4;
/** Larger products are no fun. */
const LARGEST_PRODUCT = 120;

type CagesPuzzle = { size: CagesSize; cages: Cage[]; solution: number[] };

/** Its solution is the only one, and few of its cells give themselves away. */
export function makeCagesPuzzle(size: CagesSize, random?: Random): CagesPuzzle {
  for (;;) {
    const puzzle = cutPuzzle(size, random);
    if (puzzle.cages.filter(({ op }) => op === '=').length <= size) return puzzle;
  }
}

/** Where two solutions would do, a cage falls apart until they do not. */
function cutPuzzle(size: CagesSize, random?: Random): CagesPuzzle {
  const solution = latinSquare(size, random);
  let cages = cutCages(size, random).map((cells) => cageOf(cells, solution, random));
  for (;;) {
    const [one = [], other] = solveCages(size, cages, 2);
    if (!other) return { size, cages, solution };
    const differing = one.findIndex((value, cell) => value !== other[cell]);
    cages = cages.flatMap((cage) => (cage.cells.includes(differing) ? without(cage, differing) : [cage]));
  }

  function without({ cells }: Cage, cell: number): Cage[] {
    // What is left may lie apart, so each of its cells stands alone.
    const rest = cells.filter((one) => one !== cell);
    const groups = cells.length === 2 ? [[cell], rest] : [[cell], ...piecesOf(rest, size)];
    return groups.map((group) => cageOf(group, solution, random));
  }
}

/** The first solutions, `most` at most. */
export function solveCages(size: number, cages: readonly Cage[], most: number): number[][] {
  const values = Array<number>(size * size).fill(0);
  const rows = Array<number>(size).fill(0);
  const columns = Array<number>(size).fill(0);
  const solutions: number[][] = [];
  // Small cages first: they leave the least to try.
  const steps = cages
    .toSorted((a, b) => a.cells.length - b.cells.length)
    .flatMap((cage) =>
      cage.cells.map((cell, place) => ({ cell, cage, isLast: place === cage.cells.length - 1 })),
    );

  const fill = (at: number): void => {
    const step = steps[at];
    if (!step) {
      solutions.push([...values]);
      return;
    }
    const { cell, cage, isLast } = step;
    const row = Math.floor(cell / size);
    const column = cell % size;
    for (let value = 1; value <= size; value++) {
      const bit = 1 << value;
      if (((rows[row] ?? 0) | (columns[column] ?? 0)) & bit) continue;
      values[cell] = value;
      const own = cage.cells.map((one) => values[one] ?? 0);
      if (isLast ? makes(cage, own) : mayStillMake(cage, own)) {
        rows[row] = (rows[row] ?? 0) ^ bit;
        columns[column] = (columns[column] ?? 0) ^ bit;
        fill(at + 1);
        rows[row] ^= bit;
        columns[column] ^= bit;
      }
      values[cell] = 0;
      if (solutions.length >= most) return;
    }
  };
  fill(0);
  return solutions;
}

const sum = (values: readonly number[]) => values.reduce((all, value) => all + value, 0);
const product = (values: readonly number[]) => values.reduce((all, value) => all * value, 1);

const makes = ({ op, target }: Cage, values: readonly number[]): boolean => made[op](values) === target;

/** What the numbers of a cage come to. Those that cannot be divided make no number that is a target. */
const made: Readonly<Record<Cage['op'], (values: readonly number[]) => number>> = {
  '=': sum,
  '+': sum,
  x: product,
  '-': (values) => Math.max(...values) - Math.min(...values),
  '/': (values) => Math.max(...values) / Math.min(...values),
};

/** Cells that are still empty count as 0. */
function mayStillMake({ op, target }: Cage, values: readonly number[]): boolean {
  if (op === '+') return sum(values) < target;
  if (op === 'x') return target % product(values.filter((value) => value > 0)) === 0;
  return true;
}

function latinSquare(size: number, random?: Random): number[] {
  const numbers = Array.from({ length: size }, (_, place) => place);
  const rows = shuffled(numbers, random);
  const columns = shuffled(numbers, random);
  return rows.flatMap((row) => columns.map((column) => ((row + column) % size) + 1));
}

function cutCages(size: number, random?: Random): number[][] {
  const free = new Set(Array(size * size).keys());
  const cages: number[][] = [];
  for (const first of shuffled([...free], random)) {
    if (!free.delete(first)) continue;
    const cage = [first];
    // Two and three cells are the most interesting ones.
    const wanted = oneOf([1, 2, 2, 2, 3, 3, 3, LARGEST_CAGE], random);
    while (cage.length < wanted) {
      const around = cage.flatMap((cell) => neighbours(cell, size)).filter((cell) => free.has(cell));
      const next = around[below(around.length, random)];
      if (next === undefined) break;
      free.delete(next);
      cage.push(next);
    }
    cages.push(cage);
  }
  return cages;
}

function neighbours(cell: number, size: number): number[] {
  const column = cell % size;
  return [
    ...(cell >= size ? [cell - size] : []),
    ...(cell < size * (size - 1) ? [cell + size] : []),
    ...(column > 0 ? [cell - 1] : []),
    ...(column < size - 1 ? [cell + 1] : []),
  ];
}

/** Cells that touch each other stay together. */
function piecesOf(cells: readonly number[], size: number): number[][] {
  const left = new Set(cells);
  const pieces: number[][] = [];
  for (const first of cells) {
    if (!left.delete(first)) continue;
    const piece = [first];
    // Grows while it is gone through.
    for (const cell of piece) {
      for (const next of neighbours(cell, size)) if (left.delete(next)) piece.push(next);
    }
    pieces.push(piece);
  }
  return pieces;
}

function cageOf(unsorted: readonly number[], solution: readonly number[], random?: Random): Cage {
  const cells = unsorted.toSorted((a, b) => a - b);
  const values = cells.map((cell) => solution[cell] ?? 0);
  const most = Math.max(...values);
  const least = Math.min(...values);
  if (cells.length === 1) return { cells, op: '=', target: most };
  const ways: Cage[] = [{ cells, op: '+', target: sum(values) }];
  if (product(values) <= LARGEST_PRODUCT) ways.push({ cells, op: 'x', target: product(values) });
  if (cells.length === 2) {
    ways.push({ cells, op: '-', target: most - least });
    if (most % least === 0) ways.push({ cells, op: '/', target: most / least });
  }
  return oneOf(ways, random);
}
