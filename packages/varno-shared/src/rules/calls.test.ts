/*
 * Runs the call rules on sample input: a join without a body, the owner behind a connection's
 * name, and which drawn marks are accepted.
 */
import { expect, test } from 'vitest';
import { trackOwnerIdentity } from '../vocabulary/calls.ts';
import { joinCallRule } from './calls.ts';
import { applyRule } from './form.ts';
import { callMarkMessageRule } from './marks.ts';

test('a call is joined without a body', () => {
  expect(applyRule(joinCallRule, undefined)).toEqual({ ok: true, value: {} });
});

// Only the last `.screen` comes off: `m1.audio.screen` belongs to `m1.audio`, not to `m1`.
test.each([
  ['m1', 'm1'],
  ['m1.screen', 'm1'],
  ['m1.audio.screen', 'm1.audio'],
])('the connection %s belongs to %s', (connection, owner) => {
  expect(trackOwnerIdentity(connection)).toBe(owner);
});

const f = '7d444840-9dc0-41d1-b245-5ffdce74fad2';
const mark = { id: 'i1', color: '#e0312b', width: 2, alpha: 1, pts: [0, 0, 5, 5] };

test.each<[string, object, boolean]>([
  ['a pointer that is gone', { t: 'laser', slide: 0, x: null, y: null }, true],
  ['a stroke of one point', { t: 'ink', slide: 0, ...mark, pts: [1, 2] }, true],
  ['a stroke of half a point', { t: 'ink', slide: 0, ...mark, pts: [1] }, false],
  ['an arrow', { t: 'mark', slide: 0, mark: { ...mark, shape: 'arrow' } }, true],
  [
    'an arrow with three ends',
    { t: 'mark', slide: 0, mark: { ...mark, shape: 'arrow', pts: [0, 0, 1, 1, 2, 2] } },
    false,
  ],
])('%s: %s', (_, message, valid) => {
  // `f` is added to every message here, so a row expected to fail has to fail for its points, not
  // for a missing `f`.
  expect(applyRule(callMarkMessageRule, { ...message, f }).ok).toBe(valid);
});
