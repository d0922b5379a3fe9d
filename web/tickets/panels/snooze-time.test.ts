/*
 * Checks `snoozeTime` against fixed local times, then against a server clock that differs from the
 * device's.
 */
import { expect, test } from 'vitest';
import { HOUR_MS } from '#shared/vocabulary/durations.ts';
import { hearServerClock } from '#web/foundation/server-clock.ts';
import { type SnoozeChoice, snoozeTime } from './snooze-time.ts';

// None of the times names a zone, so they are read as local and the cases hold in any zone. 5 July
// 2026 is a Sunday.
test.each<[SnoozeChoice, now: string, picked: string, time: string | null]>([
  ['week', '2026-07-06T12:00', '', '2026-07-13T09:00'],
  ['week', '2026-07-05T23:30', '', '2026-07-06T09:00'],
  ['week', '2026-07-08T08:00', '', '2026-07-13T09:00'],
  ['tomorrow', '2026-12-31T22:00', '', '2027-01-01T09:00'],
  ['today', '2026-07-06T22:30', '', '2026-07-07T01:30'],
  ['pick', '2026-07-06T22:30', '2026-08-01T10:15', '2026-08-01T10:15'],
  ['pick', '2026-07-06T22:30', '', null],
])('%s at %s', (choice, now, picked, time) => {
  // A null expectation stays null here instead of becoming a date.
  expect(snoozeTime(choice, picked, new Date(now))).toEqual(time && new Date(time));
});

test('where the device’s clock is two hours wrong, it comes back when it should', () => {
  const there = Date.now() + 2 * HOUR_MS;
  hearServerClock({ now: new Date(there).toISOString() });
  const late = (snoozeTime('today', '')?.getTime() ?? 0) - (there + 3 * HOUR_MS);
  // Allows a minute, because time passes between the two clock readings.
  expect(Math.abs(late)).toBeLessThan(HOUR_MS / 60);
});
