/*
 * Checks the lookup of translations with their placeholders, and that only literal texts can be
 * marked.
 */
import { expect, test } from 'vitest';
import { lookUp, wordKey } from './words.ts';

const german = {
  'New in {channel}': 'Neu in {channel}',
  '{count} in {name}': 'In {name}: {count}',
  'Not translated yet': '',
};

// An empty translation falls back to the English key, and placeholders without a value stay
// visible. Inherited names such as "toString" must not be taken for entries or values.
test.each([
  ['New in {channel}', { channel: 'Tee' }, 'Neu in Tee'],
  ['New in {channel}', undefined, 'Neu in {channel}'],
  ['New in {channel}', { name: 'Tee' }, 'Neu in {channel}'],
  ['{count} in {name}', { count: 0, name: '{count} $1 $&' }, 'In {count} $1 $&: 0'],
  ['Not translated yet', {}, 'Not translated yet'],
  ['{n} of {n}', { n: 2 }, '2 of 2'],
  ['toString', { valueOf: 1 }, 'toString'],
  ['{toString}', {}, '{toString}'],
])('%j with %j reads %j', (key, values, text) => {
  expect(lookUp(german, key, values)).toBe(text);
});

// The refusals are proved by the type checker: an expected error that does not occur is itself an
// error.
test('only texts that are written out can be marked', () => {
  const name: string = 'Ann';
  // @ts-expect-error: nobody could translate it
  wordKey(name);
  // @ts-expect-error: nor this
  wordKey(`Hello ${name}`);
  expect(wordKey(`Hello`)).toBe('Hello');
});
