/** What was drawn so far, with the way back and forth. */
import type { InkMark, TextMark } from '../public/pages/marks.ts';

export type Mark = InkMark | TextMark;
type Marks = readonly Mark[];

export type Drawing = {
  /** Of all pages. Later ones lie over earlier ones. */
  marks: Marks;
  /** Earlier lists, the newest last. */
  undo: readonly Marks[];
  /** Undone lists, the next one first. */
  redo: readonly Marks[];
  /** The note that somebody is typing. The list may have an earlier version of it. */
  note: TextMark | null;
};

export const BLANK: Drawing = { marks: [], undo: [], redo: [], note: null };

const MOST_STEPS = 100;

/** One step, unless the list stays the same one. */
export function change(drawing: Drawing, next: (marks: Marks) => Marks): Drawing {
  const marks = next(drawing.marks);
  if (marks === drawing.marks) return drawing;
  return { ...drawing, marks, undo: [...drawing.undo, drawing.marks].slice(-MOST_STEPS), redo: [] };
}

export function undo({ marks, undo, redo }: Drawing): Drawing {
  const before = undo.at(-1) ?? marks;
  return { marks: before, undo: undo.slice(0, -1), redo: [marks, ...redo], note: null };
}

export function redo({ marks, undo, redo: [next = marks, ...later] }: Drawing): Drawing {
  return { marks: next, undo: [...undo, marks], redo: later, note: null };
}

/** Puts the typed note into the list. One without words goes. */
export function finishNote(drawing: Drawing): Drawing {
  const { note } = drawing;
  if (!note) return drawing;
  return change({ ...drawing, note: null }, (marks) => {
    const before = marks.find(({ id }) => id === note.id);
    const others = marks.filter((mark) => mark !== before);
    if (note.text.trim() === '') return before ? others : marks;
    const isSame = before?.kind === 'text' && before.text === note.text && before.color === note.color;
    return isSame ? marks : [...others, note];
  });
}

/** The time keeps them apart from earlier dialogs' marks, the rest from each other. */
export const newMarkId = (kind: 'i' | 'n'): string =>
  `${kind}${Date.now()}${Math.random().toString(36).slice(2, 6).padEnd(4, '0')}`;
