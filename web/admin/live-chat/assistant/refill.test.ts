/*
 * Checks one merge in which a local removal, a local addition, a change on the server and a
 * colleague's new entry all meet.
 */
import { expect, test } from 'vitest';
import { refill } from './refill.ts';

const entry = (id: string, text = id) => ({ id, text });

test('what was changed while a list was saved stays, and colleagues’ entries come in', () => {
  const sent = [entry('a', 'mine'), entry('c'), entry('e')];
  const saved = [entry('a', 'mine'), entry('c', 'theirs'), entry('e'), entry('f')];
  // The slice keeps the very objects of `sent`, which matters because refill tells unchanged
  // entries by identity.
  const now = [...sent.slice(1), entry('g')];
  expect(refill(now, { sent, saved })).toEqual([...saved.slice(1, 3), entry('g'), entry('f')]);
});
