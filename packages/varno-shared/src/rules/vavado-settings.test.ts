/*
 * Sends settings changes through vavadoSettingsRule and checks the cleaned value, or the path and
 * message of the refusal.
 */
import { expect, test } from 'vitest';
import { applyRule } from './form.ts';
import { vavadoSettingsRule } from './vavado-settings.ts';

const hours = { days: [5, 1, 1, 3], start: '09:00', end: '17:30' };

test('keeps each working day once and in order, and adds nothing that was not sent', () => {
  expect(applyRule(vavadoSettingsRule, { hours, recessDailyMinutes: null })).toEqual({
    ok: true,
    value: { hours: { ...hours, days: [1, 3, 5] }, recessDailyMinutes: null },
  });
});

// Each row breaks one rule and expects exactly one failure. `{name}` and 195 exclamation marks
// make 6 + 195 = 201 characters, one more than the 200 that the message gives.
test.each([
  [{ hours: { ...hours, end: '09:00' } }, 'hours.end', 'Work has to end after it starts.'],
  [{ hours: { ...hours, end: '24:00' } }, 'hours.end', 'A time like 09:00'],
  [{ welcomeText: 'Hi!' }, 'welcomeText', 'Write a welcome of up to 200 characters with {name} in it.'],
  [{ welcomeText: `{name}${'!'.repeat(195)}` }, 'welcomeText', expect.stringContaining('200')],
  [{ replyHoldSeconds: 45 }, 'replyHoldSeconds', expect.any(String)],
])('refuses %j', (settings, path, message) => {
  expect(applyRule(vavadoSettingsRule, settings)).toEqual({ ok: false, failures: [{ path, message }] });
});
