/*
 * Checks the words' colour on light, dark and malformed backgrounds: `red` falls back to white.
 */
import { expect, test } from 'vitest';
import { textColourOn } from './live-chat.ts';

test.each([
  ['#ffffff', '#15202b'],
  ['#FFFF00', '#15202b'],
  ['#1f3a5f', '#ffffff'],
  ['red', '#ffffff'],
])('words on %s are %s', (colour, words) => {
  expect(textColourOn(colour)).toBe(words);
});
