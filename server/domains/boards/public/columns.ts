/** Lists of short texts as notes: each list in a frame of its own, one beside the other, and everything as large as fits. */
import type { ItemOf } from '#shared/records/boards.ts';
import type { NoteColour } from '#shared/vocabulary/boards.ts';
import { type ItemPlace, newItem } from './busy-wall.ts';

type NoteColumn = { label: string; colour: NoteColour; notes: readonly string[] };
export type Area = { x: number; y: number; w: number; h: number };
type Laid = {
  frames: ItemOf<'frame'>[];
  /** Of each column, in its order. */
  notes: ItemOf<'note'>[][];
  /** How much of the area's height they take. */
  height: number;
};

const SIZES = [900, 740, 600, 520, 440, 380, 320, 260, 200, 160, 120];
const USUAL_SIZE = 440;
const GAP = 40;
/** The frame's label stands there, in larger letters over larger notes. */
const headOver = (size: number): number => (size > USUAL_SIZE ? 180 : 120);
/** So many stand beside each other before a second row begins. */
const BESIDE = 2;
/** Frames write their labels as large as they are wide, so a single note gets more room than it takes. */
const widthOf = (across: number, size: number): number => Math.max(across, 1.5) * (size + GAP) + GAP;

/** `largest`: where nothing else is on the page, notes can be read from afar. */
export function columnsOfNotes(
  place: ItemPlace,
  columns: readonly NoteColumn[],
  area: Area,
  largest = USUAL_SIZE,
): Laid {
  const shown = columns.filter(({ notes }) => notes.length > 0);
  const sizes = SIZES.filter((size) => size <= largest).map((size) => sized(shown, area, size));
  const { size, beside } = sizes.find(({ width }) => width <= area.w) ??
    sizes.at(-1) ?? { size: 0, beside: [] };
  const step = size + GAP;
  const head = headOver(size);
  const rows = shown.map(({ notes }, index) => Math.ceil(notes.length / (beside[index] ?? 1)));
  const height = head + Math.max(0, ...rows) * step;
  let x = area.x;
  const frames: ItemOf<'frame'>[] = [];
  const notes = shown.map((column, index) => {
    const across = beside[index] ?? 1;
    const left = x;
    const width = widthOf(across, size);
    x += width + 2 * GAP;
    const label = { label: column.label, colour: null };
    frames.push(newItem(place, 'frame', [left, area.y, width, height], -index - 1, label));
    return column.notes.map((text, at) => {
      const [right, down] = [at % across, Math.floor(at / across)];
      const box = [left + GAP + right * step, area.y + head + down * step, size, size] as const;
      return newItem(place, 'note', box, at + 1, { text, colour: column.colour, votes: {}, pin: null });
    });
  });
  return { frames, notes, height: shown.length > 0 ? height : 0 };
}

/** How wide it gets with notes of this size. */
function sized(columns: readonly NoteColumn[], area: Area, size: number) {
  const rows = Math.max(1, Math.floor((area.h - headOver(size)) / (size + GAP)));
  const beside = columns.map(({ notes: { length } }) =>
    Math.max(Math.min(BESIDE, length), Math.ceil(length / rows)),
  );
  const width = beside.reduce((sum, across) => sum + widthOf(across, size) + 2 * GAP, 0);
  return { size, beside, width };
}
