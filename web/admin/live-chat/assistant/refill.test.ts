import { expect, test } from 'vitest';
import { refill, withTheirs } from './refill.ts';

const entry = (id: string, text = id) => ({ id, text });

test('two who edit one list at the same time keep what each of them wrote', () => {
  const before = ['a', 'b', 'c', 'd'].map((id) => entry(id));
  // One changes a, removes b and adds e; the other has changed c, removed d and added f.
  const edited = [entry('a', 'mine'), entry('c'), entry('d'), entry('e')];
  const theirs = [entry('a'), entry('b'), entry('c', 'theirs'), entry('f')];
  const saved = [entry('a', 'mine'), entry('c', 'theirs'), entry('e'), entry('f')];
  expect(withTheirs(edited, { before, theirs })).toEqual(saved);
  // The answer was lost, and it is saved once more.
  expect(withTheirs(edited, { before, theirs: saved })).toEqual(saved);
  const now = [...edited.slice(1), entry('g')];
  expect(refill(now, { sent: edited, saved })).toEqual([...saved.slice(1, 3), entry('g'), entry('f')]);
});
