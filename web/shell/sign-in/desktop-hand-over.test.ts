/*
 * Runs one table of queries through `desktopHandOverLink` and compares the whole link, so the
 * order of keys, their escaping and the values left out are all checked at once. `undefined` means
 * that no link is built, because `state` is missing, empty or too long.
 */
import { expect, test } from 'vitest';
import { desktopHandOverLink, type HandOver } from './desktop-hand-over.ts';

/**
 * Values just at and just past a limit: `auth` takes a `state` of 200 characters and refuses 201,
 * which `mail` still takes.
 */
const long = (length: number) => 'a'.repeat(length);

test.each<[HandOver, string, string | undefined]>([
  ['auth', 'x=1&state=s&code=a%2Bb', 'halvovarno://auth?code=a%2Bb&state=s'],
  ['auth', 'state=s&error=denied&error_description=No+thanks', 'halvovarno://auth?state=s&error=denied'],
  [
    'mail',
    'state=s&error=denied&error_description=No+thanks',
    'halvovarno://mail-connect?state=s&error=denied&error_description=No+thanks',
  ],
  ['auth', 'code=a+b&state=s', 'halvovarno://auth?state=s'],
  ['auth', 'code=%C3%A4&state=s', 'halvovarno://auth?state=s'],
  ['auth', 'code=a', undefined],
  ['auth', 'code=a&state=', undefined],
  ['auth', `state=${long(200)}`, `halvovarno://auth?state=${long(200)}`],
  ['auth', `state=${long(201)}`, undefined],
  ['mail', `state=${long(201)}`, `halvovarno://mail-connect?state=${long(201)}`],
  ['mail', `state=s&error_description=${long(501)}`, 'halvovarno://mail-connect?state=s'],
])('%s: ?%s opens %s', (kind, query, link) => {
  expect(desktopHandOverLink(kind, `?${query}`)).toBe(link);
});
