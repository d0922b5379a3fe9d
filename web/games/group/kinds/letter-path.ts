/** The tiles of Letter Grid that were tapped one after another. */
const SIDE = 4;

const touches = (one: number, other: number): boolean =>
  Math.abs(Math.floor(one / SIDE) - Math.floor(other / SIDE)) <= 1 &&
  Math.abs((one % SIDE) - (other % SIDE)) <= 1;

/** The last tile is taken back by a second tap; others stay, and what does not touch the last one is left alone. */
export function pathAfter(path: readonly number[], tile: number): readonly number[] {
  const last = path.at(-1);
  if (tile === last) return path.slice(0, -1);
  if (path.includes(tile)) return path;
  return last === undefined || touches(last, tile) ? [...path, tile] : path;
}
