/*
 * Checks the emoji catalogue's contents and names, and the list of recent emoji kept in the
 * browser's local storage. That storage is shared by the tests, so it is emptied before each.
 */
import { beforeEach, expect, test } from 'vitest';
import { emojiGroups, emojiName, recentEmoji } from './emoji-catalogue.ts';
import { rememberEmoji } from './recent-emoji.ts';

beforeEach(() => localStorage.clear());

const all = emojiGroups.flatMap(({ emoji }) => emoji.map(([one]) => one));

test('each emoji is there once and whole, with the invisible marks that join and colour it', () => {
  // `RGI_Emoji` matches whole sequences, which needs the `v` flag. With both anchors, an entry
  // must be exactly one emoji.
  const isWhole = /^\p{RGI_Emoji}$/v;
  expect(all.filter((emoji) => !isWhole.test(emoji))).toEqual([]);
  expect(new Set(all).size).toBe(137);
});

test('an emoji has its name however its colour is written', () => {
  // U+FE0F asks for the coloured form. It may be missing or added without changing the name. An
  // emoji outside the catalogue gives null.
  expect(['\u2764\uFE0F', '\u2764', '\u{1F600}\uFE0F', '\u{1F9FF}'].map(emojiName)).toEqual([
    'red heart',
    'red heart',
    'grinning',
    null,
  ]);
});

test('the last 16 are remembered, each once', () => {
  // Emoji 0 to 19 are used in turn, then number 5 again. That one moves to the front, followed by
  // 19 down to 4 without it: 1 + 15 = 16.
  for (const emoji of [...all.slice(0, 20), all[5] ?? '']) rememberEmoji(emoji);
  const expected = [
    all[5],
    ...all
      .slice(4, 20)
      .toReversed()
      .filter((emoji) => emoji !== all[5]),
  ];
  expect(recentEmoji().map(([emoji]) => emoji)).toEqual(expected);
});

// Broken JSON, something other than a list, and unknown entries must not throw. In the last case
// "x" is dropped before counting, so 16 emoji still remain.
test.each([
  ['nothing', []],
  ['{"a":1}', []],
  ['[7,"x","🔥","🧿"]', ['🔥']],
  [JSON.stringify(['x', ...all.slice(0, 20)]), all.slice(0, 16)],
])('whatever the device holds: %s', (stored, expected) => {
  localStorage.setItem('varno.emoji.recent', stored);
  expect(recentEmoji().map(([emoji]) => emoji)).toEqual(expected);
});
