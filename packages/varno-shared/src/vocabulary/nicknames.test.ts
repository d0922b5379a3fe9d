import { expect, test } from 'vitest';
import { nameWithNickname, nicknameCharsPattern, webAddressPattern } from './nicknames.ts';

test.each([
  ['Zoë O’Neil', false],
  ["Zoë O'Neil-2.", true],
  ['名前', true],
  ['a_b', false],
  ['tab\there', false],
])('the characters of %j: %s', (nickname, allowed) => {
  expect(nicknameCharsPattern.test(nickname)).toBe(allowed);
});

test.each([
  ['WWW.somewhere', true],
  ['Ann.Shop', true],
  ['ann.io. Hello', true],
  ['J.R. Commons', false],
  ['Ann.community', false],
])('a web address in %j: %s', (text, found) => {
  expect(webAddressPattern.test(text)).toBe(found);
});

test('a nickname stands beside the name it differs from', () => {
  expect(nameWithNickname('Mandeep Kaur', ' MD ')).toBe('Mandeep Kaur (MD)');
  expect(nameWithNickname('Ann ', 'ANN')).toBe('Ann ');
  expect(nameWithNickname('Ann', null)).toBe('Ann');
});
