import { expect, test } from 'vitest';
import { type Edits, editsSince, NO_EDITS, putEntry, removeEntry, withEdits } from './edits.ts';

const entry = (id: string, text = id) => ({ id, text });
type One = ReturnType<typeof entry>;

test('two who edit one list at the same time keep what each of them wrote', () => {
  const list = ['a', 'b', 'c', 'd'].map((id) => entry(id));
  const put = (edits: Edits<One>, id: string, text?: string) => putEntry(edits, entry(id, text), list);
  // One changes a, removes b, adds e, and takes back a change of c; the other has changed c, removed d and added f.
  const sent = put(put(removeEntry(put(put(NO_EDITS, 'a', 'mine'), 'c', 'mine'), 'b'), 'e'), 'c');
  expect(withEdits(list, sent)).toEqual([entry('a', 'mine'), entry('c'), entry('d'), entry('e')]);
  const theirs = [entry('a'), entry('b'), entry('c', 'theirs'), entry('f')];
  const saved = withEdits(theirs, sent);
  expect(saved).toEqual([entry('a', 'mine'), entry('c', 'theirs'), entry('f'), entry('e')]);
  // The answer was lost, and it is saved once more.
  expect(withEdits(saved, sent)).toEqual(saved);
  // Meanwhile e has gone again, and g has come.
  const left = editsSince(put(removeEntry(sent, 'e'), 'g'), sent);
  expect(withEdits(saved, left)).toEqual([...saved.slice(0, 3), entry('g')]);
  expect(editsSince(sent, sent)).toEqual(NO_EDITS);
});
