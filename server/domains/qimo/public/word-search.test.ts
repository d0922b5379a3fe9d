/*
 * Searches four entries in English, German and Japanese, and checks which one comes first, or that
 * none fits well enough.
 */
import { expect, test } from 'vitest';
import { wordSearch } from './word-search.ts';

const entries = [
  { title: 'Do you repair boilers?', body: 'Yes, of every make. We come within two days.' },
  { title: 'Opening hours', body: 'We are there from 8 to 17.' },
  { title: 'Wann haben Sie geöffnet?', body: 'Von 8 bis 17 Uhr.' },
  { title: '営業時間を教えてください', body: '8時から17時までです。' },
];
const search = wordSearch(entries, ({ title, body }) => [
  [title, 3],
  [body, 1],
]);
/**
 * Hits come sorted by falling fit, so the first is the best; no hit, or a fit of 0.4 or less,
 * counts as null.
 */
const best = (question: string) => {
  const [first] = search(question);
  return first && first.fit > 0.4 ? entries.indexOf(first.entry) : null;
};

test.each([
  ['I need my boiler repaired', 0],
  ['when are you OPEN', 1],
  ['Haben Sie samstags geoffnet', 2],
  ['営業時間は？', 3],
  ['Do you sell bicycles?', null],
  ['What is that?', null],
  ['', null],
])('%s', (question, expected) => {
  expect(best(question)).toBe(expected);
});
