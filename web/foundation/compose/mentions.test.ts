/*
 * Checks both ways of looking for a mention: by the beginnings of words, and by any part of a name
 * as chat does. Texts are cut at a caret first, then the query found there is matched against a
 * small list of people.
 */
import { expect, test } from 'vitest';
import { byName, findMentionQuery, matchMentionPeople } from './mentions.ts';

test.each([
  ['@', { start: 0, query: '' }],
  ['thanks @', { start: 7, query: '' }],
  ['thanks\n@Be', { start: 7, query: 'Be' }],
  ['mail ben@', null],
  ['@Ben ', null],
  ['@ben@mail', null],
  [`@${'b'.repeat(31)}`, null],
])('a name begun in %j', (text, expected) => {
  // The words behind the caret must not count, so the caret stands before " and more".
  expect(findMentionQuery(`${text} and more`, text.length)).toEqual(expected);
});

test('people are found by how a word of their name begins', () => {
  const people = [
    'Ben Marlow',
    'Priya Nair',
    'Robert',
    'Anna  bell',
    'Bo',
    'Bea',
    'Bill',
    'Bob',
    'Britt',
  ].map((name) => ({ membershipId: name, name }));
  const found = (query: string) => matchMentionPeople(people, query).map(({ name }) => name);
  // Robert is left out because his b stands inside the word. Britt would fit, but is the seventh
  // and falls to the limit of six.
  expect(found('B')).toEqual(['Ben Marlow', 'Anna  bell', 'Bo', 'Bea', 'Bill', 'Bob']);
  expect(found('mar')).toEqual(['Ben Marlow']);
  expect(found('')).toHaveLength(6);
});

test.each([
  ['@', ['Ann', 'Ann Marie', 'प्रिया']],
  ['@ann', ['Ann', 'Ann Marie']],
  ['so @Ann m', ['Ann Marie']],
  ['@ie', ['Ann Marie']],
  ['@प्रि', ['प्रिया']],
  ['@Ann is here', []],
  ['mail@ann', null],
  ['@ann, @', ['Ann', 'Ann Marie', 'प्रिया']],
])('in chat %j looks anywhere in names', (text, expected) => {
  const people = ['Ann', 'Ann Marie', 'प्रिया'].map((name) => ({ membershipId: name, name }));
  const typed = byName.find(text, text.length);
  // Null means that no name is being typed; an empty list means that one is, but fits nobody.
  expect(typed && byName.match(people, typed.query).map(({ name }) => name)).toEqual(expected);
});
