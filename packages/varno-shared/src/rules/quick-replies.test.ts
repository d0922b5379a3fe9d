/*
 * Checks the rules that tie several fields together: which slot was used and how, and what team
 * chat forbids. Each case compares the messages, so a refusal for another reason fails the test
 * too.
 */
import { expect, test } from 'vitest';
import { applyRule } from './form.ts';
import { phraseTaskRule, quickReplyOutcomeRule } from './quick-replies.ts';

/**
 * Index 0 is a text slot and 1 is not. Index 2 is within the range of `took` but has no slot here,
 * which is how the `no such slot` case gets past the number check.
 */
const slots = [
  { kind: 'phrase', ref: 'p:1' },
  { kind: 'gif', ref: 'g:1' },
];

test.each<[object, string | undefined]>([
  [{ ended: 'used', took: 0, how: 'light' }, undefined],
  [{ ended: 'ignored', took: null, how: null }, undefined],
  [{ ended: 'used', took: null, how: 'light' }, 'took goes with used'],
  [{ ended: 'ignored', took: 0 }, 'took goes with used'],
  [{ ended: 'used', took: 2, how: 'light' }, 'no such slot'],
  [{ ended: 'used', took: 1, how: 'light' }, 'how is for a text slot used'],
])('an outcome %j: %s', (outcome, problem) => {
  const result = applyRule(quickReplyOutcomeRule, { place: 'chat', slots, ...outcome });
  expect(result.ok ? [] : result.failures.map(({ message }) => message)).toEqual(problem ? [problem] : []);
});

test('team chat has no customers, and shorter replies to learn from', () => {
  const task = {
    version: 1,
    message: { text: 'Lunch?' },
    before: [{ from: 'customer', text: 'Hi' }],
    mine: ['a'.repeat(301)],
    names: [],
    avoid: [],
    count: 1,
  };
  // 301 characters fit the general limit of 600, so only the place makes the difference.
  expect(applyRule(phraseTaskRule, { ...task, place: 'ticket' }).ok).toBe(true);
  expect(applyRule(phraseTaskRule, { ...task, place: 'chat' })).toEqual({
    ok: false,
    failures: [
      { path: 'before', message: 'no customer in team chat' },
      { path: 'mine', message: 'at most 300 characters each in team chat' },
    ],
  });
});
