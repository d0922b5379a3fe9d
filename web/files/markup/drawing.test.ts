/*
 * Checks the history of a drawing: how far undo reaches, when redo is lost, and when a finished
 * note counts as a step.
 */
import { expect, test } from 'vitest';
import type { InkMark, TextMark } from '../public/pages/marks.ts';
import { BLANK, change, type Drawing, finishNote, redo, undo } from './drawing.ts';

const line = (id: string): InkMark => ({
  kind: 'ink',
  id,
  page: 0,
  color: '#000000',
  width: 4,
  alpha: 1,
  pts: [0, 0],
});
const note = (text: string): TextMark => ({
  kind: 'text',
  id: 'note',
  page: 0,
  color: '#000000',
  size: 16,
  x: 0,
  y: 0,
  text,
});
const draw = (drawing: Drawing, id: string) => change(drawing, (marks) => [...marks, line(id)]);
const idsOf = ({ marks }: Drawing) => marks.map(({ id }) => id);

test('a hundred steps lead back, and a new one ends the way forth', () => {
  let drawing = BLANK;
  for (let step = 1; step <= 101; step += 1) drawing = draw(drawing, String(step));
  while (drawing.undo.length > 0) drawing = undo(drawing);
  // The 101st step pushed the empty list out of the hundred that are kept, so the way back ends at
  // the first line.
  expect(idsOf(drawing)).toEqual(['1']);
  drawing = redo(drawing);
  expect(idsOf(drawing)).toEqual(['1', '2']);
  drawing = draw(drawing, 'new');
  expect([idsOf(drawing), drawing.redo]).toEqual([['1', '2', 'new'], []]);
});

test('a typed note is one step, and goes when its words do', () => {
  const typed = finishNote({ ...BLANK, note: note('Here') });
  expect([idsOf(typed), typed.undo.length]).toEqual([['note'], 1]);
  // The same words in the same colour make no second step.
  expect(finishNote({ ...typed, note: note('Here') }).undo).toHaveLength(1);
  // Blanks count as no words: the earlier version is removed, which is a step of its own.
  const emptied = finishNote({ ...typed, note: note(' ') });
  expect([idsOf(emptied), emptied.undo.length]).toEqual([[], 2]);
  // A note that never got words leaves nothing to undo.
  expect(finishNote({ ...BLANK, note: note('') })).toEqual(BLANK);
});
