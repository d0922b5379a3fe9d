import { expect, test } from 'vitest';
import { changeBetween } from './edit-box.ts';

test.each([
  ['one two', 'one *two*', { from: 4, to: 7, piece: '*two*' }],
  ['one *two*', 'one two', { from: 4, to: 9, piece: 'two' }],
  ['aaa', 'aaaa', { from: 3, to: 3, piece: 'a' }],
  ['aaaa', 'aaa', { from: 3, to: 4, piece: '' }],
  ['same', 'same', { from: 4, to: 4, piece: '' }],
  // The first halves of these are the same, or the second ones.
  ['a😀b', 'a😃😀b', { from: 1, to: 1, piece: '😃' }],
  ['\u{1F600}', '\u{1FA00}', { from: 0, to: 2, piece: '\u{1FA00}' }],
])('from %j to %j', (old, text, change) => {
  expect(changeBetween(old, text)).toEqual(change);
});
