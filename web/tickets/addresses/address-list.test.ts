/*
 * Runs `addAddresses` over a table of typed texts, each with the list held before and either the
 * list or the error expected after.
 */
import { expect, test } from 'vitest';
import { addAddresses } from './address-list.ts';

/**
 * Exactly as many as the limit allows, so one more address tips it over.
 */
const ten = Array.from({ length: 10 }, (_, place) => `p${place}@mail.example`);
const long = (length: number) => `${'a'.repeat(length - 10)}@b.example`;

test.each<[typed: string, list: string[], expected: string[] | string]>([
  [' Ann@Mail.example , ben@mail.example', [], ['ann@mail.example', 'ben@mail.example']],
  [
    'ann@mail.example; "Lee, Kim" <Kim@mail.example>, Ben <ben@mail.example>;<eve@mail.example>',
    [],
    ['ann', 'kim', 'ben', 'eve'].map((name) => `${name}@mail.example`),
  ],
  ['ann@mail.example Kim <kim@mail.example>', [], 'That is not an email address.'],
  ['ANN@mail.example', ['ann@mail.example'], ['ann@mail.example']],
  [' , ', ['ann@mail.example'], ['ann@mail.example']],
  [ten.join(','), [], ten],
  [`${ten.join(',')}, one@more.example`, [], 'Up to {max} addresses.'],
  ['one@more.example', ten, 'Up to {max} addresses.'],
  ['P3@mail.example', ten, ten],
  ['ann@mail.example, ben', [], 'That is not an email address.'],
  ['ann@mail.example ben@mail.example', [], 'That is not an email address.'],
  [long(254), [], [long(254)]],
  [long(255), [], 'That is not an email address.'],
  ['Noreply+abc@shop.example', [], 'That looks like a no-reply address: nobody reads it.'],
  ['noreplyteam@shop.example', [], ['noreplyteam@shop.example']],
])('“%s”', (typed, list, expected) => {
  // On success `error` is undefined and the rest is `{ list }`; on failure the message alone is
  // compared.
  const { error, ...added } = addAddresses(list, typed);
  expect(error ?? added).toEqual(
    typeof expected === 'string' ? expected.replace('{max}', '10') : { list: expected },
  );
});
