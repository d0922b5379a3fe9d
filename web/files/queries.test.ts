/*
 * Checks that a long stem loses whole letters: 設 takes 9 encoded characters, so (600 − 5) / 9
 * leaves 66.
 */
import { expect, test } from 'vitest';
import { encodedFileName } from './queries.ts';

test.each([
  ['Müller (1).pdf', 'Müller (1).pdf'],
  [`${'設'.repeat(200)}.docx`, `${'設'.repeat(66)}.docx`],
  [`${'🙂'.repeat(60)}.png`, `${'🙂'.repeat(49)}.png`],
])('the server takes the name %s', (name, sent) => {
  const header = encodedFileName(name);
  expect(header.length).toBeLessThanOrEqual(600);
  expect(decodeURIComponent(header)).toBe(sent);
});
