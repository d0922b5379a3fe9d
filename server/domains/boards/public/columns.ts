/** Lists of short texts as notes: each list in a frame of its own, one beside the other, and everything as large as fits. */
import type { ItemOf } from '#shared/records/boards.ts';
import type { NoteColour } from '#shared/vocabulary/boards.ts';
import { type ItemPlace, newItem } from './busy-wall.ts';

export type NoteColumn = { label: string; colour: NoteColour; notes: readonly string[] };
export type Area = { x: number; y: number; w: number; h: number };
type Laid = {
  frames: ItemOf<'frame'>[];
  /** Of each column, in its order. */
  notes: ItemOf<'note'>[][];
  /** How much of the area's height they take. */
  height: number;
};

const SIZES = [440, 380, 320, 260, 200, 160, 120];
const GAP = 40;
/** The frame's label stands there. */
const HEAD = 120;
/** So many stand beside each other before a second row begins. */
const BESIDE = 2;

export function columnsOfNotes(place: ItemPlace, columns: readonly NoteColumn[], area: Area): Laid {
  const shown = columns.filter(({ notes }) => notes.length > 0);
  const sizes = SIZES.map((size) => sized(shown, area, size));
  const { size, beside } = sizes.find(({ width }) => width <= area.w) ??
    sizes.at(-1) ?? { size: 0, beside: [] };
  const step = size + GAP;
  const rows = shown.map(({ notes }, index) => Math.ceil(notes.length / (beside[index] ?? 1)));
  const height = HEAD + Math.max(0, ...rows) * step;
  let x = area.x;
  const frames: ItemOf<'frame'>[] = [];
  const notes = shown.map((column, index) => {
    const across = beside[index] ?? 1;
    const left = x;
    const width = across * step + GAP;
    x += width + 2 * GAP;
    const label = { label: column.label, colour: null };
    frames.push(newItem(place, 'frame', [left, area.y, width, height], -index - 1, label));
    return column.notes.map((text, at) => {
      const [right, down] = [at % across, Math.floor(at / across)];
      const box = [left + GAP + right * step, area.y + HEAD + down * step, size, size] as const;
      return newItem(place, 'note', box, at + 1, { text, colour: column.colour, votes: {}, pin: null });
    });
  });
  return { frames, notes, height: shown.length > 0 ? height : 0 };
}

/** How wide it gets with notes of this size. */
function sized(columns: readonly NoteColumn[], area: Area, size: number) {
  const rows = Math.max(1, Math.floor((area.h - HEAD) / (size + GAP)));
  const beside = columns.map(({ notes: { length } }) =>
    Math.max(Math.min(BESIDE, length), Math.ceil(length / rows)),
  );
  const width = beside.reduce((sum, across) => sum + across * (size + GAP) + 3 * GAP, 0);
  return { size, beside, width };
}
