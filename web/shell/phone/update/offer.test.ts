/*
 * Tables of cases pin down when an update is offered, judged by build numbers, and which texts
 * count as a build.
 */
import { expect, test } from 'vitest';
import { buildIn, shouldOfferUpdate } from './offer.ts';

const release = { version: '1.5', build: 42, notes: [], storeUrl: 'https://store.example' };
/**
 * A fixed time makes the edge exact: a reminder due at this very millisecond is offered, one a
 * millisecond later is not.
 */
const now = 1_000_000;

test.each([
  ['a newer build', release, { installed: 41 }, true],
  ['the same build', release, { installed: 42 }, false],
  ['one that was skipped', release, { installed: 41, skipped: 42 }, false],
  ['one after that', { ...release, build: 43 }, { installed: 41, skipped: 42 }, true],
  ['too soon', release, { installed: 41, remindAt: now + 1 }, false],
  ['in time', release, { installed: 41, remindAt: now }, true],
  ['none', null, { installed: 41 }, false],
])('%s', (_, newest, situation, isOffered) => {
  expect(shouldOfferUpdate(newest, { ...situation, now })).toBe(isOffered);
});

// Spaces around the number are fine, but `41b` is no build, although `parseInt` would read 41.
test.each([
  ['41', 41],
  [' 41 ', 41],
  ['41b', undefined],
  ['', undefined],
  [null, undefined],
])('the build of %j', (text, build) => {
  expect(buildIn(text)).toBe(build);
});
