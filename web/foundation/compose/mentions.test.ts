import { expect, test } from 'vitest';
import { findMentionQuery, matchMentionPeople } from './mentions.ts';

test.each([
  ['@', { start: 0, query: '' }],
  ['thanks @', { start: 7, query: '' }],
  ['thanks\n@Be', { start: 7, query: 'Be' }],
  ['mail ben@', null],
  ['@Ben ', null],
  ['@ben@mail', null],
  [`@${'b'.repeat(31)}`, null],
])('a name begun in %j', (text, expected) => {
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
  expect(found('B')).toEqual(['Ben Marlow', 'Anna  bell', 'Bo', 'Bea', 'Bill', 'Bob']);
  expect(found('mar')).toEqual(['Ben Marlow']);
  expect(found('')).toHaveLength(6);
});
