/*
 * Runs the simple chat's two rules through applyRule and compares whole results, filled-in
 * defaults and failure paths included.
 */
import { expect, test } from 'vitest';
import { applyRule } from './form.ts';
import { simpleChatEngineInputRule, simpleChatRule } from './sibbo.ts';

test('only a chat needs words', () => {
  expect(applyRule(simpleChatRule, { ask: 'day' })).toEqual({
    ok: true,
    value: { ask: 'day', words: '', history: [], place: null, zone: null },
  });
  // Two blanks count as no words: they are trimmed to '' before the refinement compares them.
  expect(applyRule(simpleChatRule, { ask: 'chat', words: '  ' })).toEqual({
    ok: false,
    failures: [{ path: 'words', message: 'Say something to Sibbo.' }],
  });
});

// 2024 is a leap year and 2023 is not, so the same 29 February passes once and fails once.
test.each([
  ['2024-02-29', []],
  ['2023-02-29', [{ path: 'when.today', message: 'not a calendar day' }]],
])('the engine is told a real day: %s', (today, failures) => {
  const result = applyRule(simpleChatEngineInputRule, {
    version: 1,
    ask: 'day',
    words: '',
    history: [],
    person: { firstName: null },
    vavado: { name: 'Birch & Co' },
    when: { today, timeZone: 'America/Port-au-Prince' },
    place: null,
    day: null,
  });
  expect(result.ok ? [] : result.failures).toEqual(failures);
});
