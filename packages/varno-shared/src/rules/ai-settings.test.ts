/*
 * Shows that one known switch is enough, even when false, while an unknown key does not count as a
 * change.
 */
import { expect, test } from 'vitest';
import { aiSwitchesRule } from './ai-settings.ts';
import { applyRule } from './form.ts';

test('refuses a change that changes nothing', () => {
  expect(applyRule(aiSwitchesRule, { enabled: false }).ok).toBe(true);
  expect(applyRule(aiSwitchesRule, { unknown: true })).toEqual({
    ok: false,
    failures: [{ path: '', message: 'Nothing to change.' }],
  });
});
