/** A page full of notes, strokes and shapes, as after a long planning day. Also what measurements start from. */
import { randomUUID } from 'node:crypto';
import type { BoardItem, ItemDataByKind, ItemOf } from '#shared/records/boards.ts';
import {
  type ItemKind,
  inkColours,
  noteColours,
  worldHeight,
  worldWidth,
} from '#shared/vocabulary/boards.ts';

/**
 * `createdBy` is the id of a row in `boardPeople`, as `addPerson` returns it, and not a membership
 * id.
 */
export type ItemPlace = { pageId: string; createdBy: string };

const DAYS = ['Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday'];
const JOBS = [
  'Boiler service, Mill Lane 4',
  'No hot water at the school',
  'Quote for the bathroom, tiles by Friday',
  'Valve is here',
  'Ring Mrs Ashworth',
  'Radiators upstairs stay cold: bleed them, then look at the pump',
  'Second key?',
  'Drain, Harbour Street 30',
  'Bring the long ladder',
  'Done!',
];

/** The same wall each time. */
function sequence(): (below: number) => number {
  // Must not start at 0, which would stay 0 for ever. The state belongs to one call of `sequence`,
  // so a second wall starts from 7 again.
  let state = 7;
  return (below) => {
    // The product stays far below 2^53, so it is exact. The first state is 7 * 48271 = 337897, and
    // `below(12)` makes 1 of it.
    state = (state * 48_271) % 2_147_483_647;
    return state % below;
  };
}

/**
 * The kind decides the type of `data`, so a note cannot be given a frame's data. Nothing is stored
 * here, and the id is new each time, even on walls that are otherwise the same.
 */
export function newItem<Kind extends ItemKind>(
  { pageId, createdBy }: ItemPlace,
  kind: Kind,
  [x, y, w, h]: readonly [number, number, number, number],
  z: number,
  data: ItemDataByKind[Kind],
  groupId: string | null = null,
): ItemOf<Kind> {
  return {
    id: randomUUID(),
    pageId,
    kind,
    x,
    y,
    w,
    h,
    rot: 0,
    z,
    groupId,
    createdBy,
    deleted: false,
    data,
  };
}

/**
 * Five frames, then the rest in a grid. Everything draws from one sequence, so a draw added or
 * moved changes all that come after it.
 */
export function busyWall(place: ItemPlace, count: number): BoardItem[] {
  const below = sequence();
  const of = <Value>(values: readonly Value[]) => values[below(values.length)] as Value;
  const width = (worldWidth - 200) / DAYS.length;
  const frames = DAYS.map((label, day) =>
    newItem(place, 'frame', [100 + day * width, 100, width - 40, worldHeight - 200], day - 10, {
      label,
      colour: null,
    }),
  );
  const left = count - frames.length;
  // A multiple of five, so that each day's frame holds whole columns. For a count of 305, 300 are
  // left: the root of 510 is about 22.6, a fifth of it rounds to 5, which gives 25 columns and 12
  // rows.
  const columns = Math.round(Math.sqrt(left * 1.7) / DAYS.length) * DAYS.length;
  const rows = Math.ceil(left / columns);
  const cell = { w: (worldWidth - 400) / columns, h: (worldHeight - 600) / rows };
  const side = Math.round(Math.min(cell.w, cell.h) * 0.92);
  const items = Array.from({ length: left }, (_, index) => {
    const x = Math.round(160 + (index % columns) * cell.w + below(12));
    const y = Math.round(360 + Math.floor(index / columns) * cell.h + below(12));
    // Of the numbers 0 to 19, eleven give a note, the next seven ink and the last two a shape.
    const kind = below(20);
    if (kind < 11) {
      const note = { text: of(JOBS), colour: of(noteColours), votes: {}, pin: null };
      return newItem(place, 'note', [x, y, side, side], index + 1, note);
    }
    if (kind < 18) {
      const points = scribble(below, side);
      const ink = { tool: 'pen', colour: of(inkColours.slice(0, 6)), width: of([3, 3, 8]), points } as const;
      return newItem(place, 'ink', [x, y, side, side], index + 1, ink);
    }
    const look = { colour: of(inkColours.slice(0, 6)), width: 3, text: '' };
    const shape = {
      ...look,
      shape: of(['rect', 'ellipse', 'diamond'] as const),
      fill: of([null, ...noteColours]),
    };
    return newItem(place, 'shape', [x, y, side, Math.round(side * 0.7)], index + 1, shape);
  });
  return [...frames, ...items];
}

/** A word in somebody's hand. */
function scribble(below: (below: number) => number, size: number): number[] {
  // Three to six letters of eight steps, and one point to end on: 25 to 49 points, each of three
  // numbers in the flat list.
  const letters = 3 + below(4);
  const middle = size / 2;
  return Array.from({ length: letters * 8 + 1 }, (_, step) => {
    // Eight steps are one full turn. While `x` moves on to the right, the turns become loops like
    // joined letters.
    const angle = (step / 8) * Math.PI * 2;
    const x = (step / (letters * 8)) * size * 0.85 + Math.sin(angle) * size * 0.07;
    const y = middle + Math.cos(angle) * size * (0.1 + below(10) / 60);
    return [Math.round(x * 10) / 10, Math.round(y * 10) / 10, 0.3 + below(5) / 10];
  }).flat();
}
