/*
 * Checks the two patterns alone, then how a name is shown, then the whole check, which tidies what
 * was typed before it judges it.
 */
import { expect, test } from 'vitest';
import { checkNickname, nameWithNickname, nicknameCharsPattern, webAddressPattern } from './nicknames.ts';

// The curly apostrophe fails here; `checkNickname` makes it straight before it tests.
test.each([
  ['Zoë O’Neil', false],
  ["Zoë O'Neil-2.", true],
  ['名前', true],
  ['a_b', false],
  ['tab\there', false],
])('the characters of %j: %s', (nickname, allowed) => {
  expect(nicknameCharsPattern.test(nickname)).toBe(allowed);
});

// An ending counts only before a dot, white space or the end, so `.com` in `.community` is none.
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

// The limit is inclusive: 40 characters pass, 41 do not.
test.each([
  ['  Big   Ben\u2019s ', "Big Ben's"],
  ['', null],
  ['ann@work', 'email'],
  ['Ann.DE', 'link'],
  ['see www.ann', 'link'],
  ['J. Smith', 'J. Smith'],
  ['a'.repeat(40), 'a'.repeat(40)],
  ['a'.repeat(41), 'too_long'],
  ['Ann!', 'characters'],
  ['Ζωή 王', 'Ζωή 王'],
])('%j as a nickname: %j', (typed, expected) => {
  const checked = checkNickname(typed);
  expect(checked.ok ? checked.nickname : checked.problem).toBe(expected);
});
