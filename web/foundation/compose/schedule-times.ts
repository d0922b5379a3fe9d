/** When a message may be sent later, and the times that most people choose. */

import { SCHEDULE_MAX_LEAD_MS, SCHEDULE_MIN_LEAD_MS } from '#shared/vocabulary/chat.ts';
import { HOUR_MS } from '#shared/vocabulary/durations.ts';
import { shortTimeText } from '../format.ts';
import { translate } from '../words.ts';
import { dayAtHour } from './local-times.ts';

/**
 * The dialog takes the field's limits from here and the validity check uses the same ones, so both
 * have to change together.
 */
export function scheduleBounds(now: Date): { earliest: Date; latest: Date } {
  return {
    earliest: new Date(now.getTime() + SCHEDULE_MIN_LEAD_MS),
    latest: new Date(now.getTime() + SCHEDULE_MAX_LEAD_MS),
  };
}

/** Both ends are allowed; a date that could not be read is not. */
export function isValidScheduleTime(time: Date, now: Date): boolean {
  const { earliest, latest } = scheduleBounds(now);
  return time >= earliest && time <= latest;
}

export type QuickTime = { label: string; at: Date };

/**
 * Takes the moment as an argument and reads no clock, so the same `now` gives the same times.
 */
export function quickSendTimes(now: Date): QuickTime[] {
  const evening = dayAtHour(now, 0, 18);
  const tomorrow = dayAtHour(now, 1, 9);
  // Sunday is 0 and gives 1 day, Wednesday gives 5. Monday gives 0, which `|| 7` turns into the
  // Monday after.
  const monday = dayAtHour(now, (8 - now.getDay()) % 7 || 7, 9);
  // Added as elapsed time, not on the clock, so it stays a full hour when the clocks change.
  const times = [{ label: translate('In 1 hour'), at: new Date(now.getTime() + HOUR_MS) }];
  if (now.getHours() < 17)
    times.push({ label: translate('This evening {time}', { time: shortTimeText(evening) }), at: evening });
  times.push({ label: translate('Tomorrow {time}', { time: shortTimeText(tomorrow) }), at: tomorrow });
  // On a Sunday this would be the same moment as tomorrow at nine.
  if (tomorrow.getDay() !== 1)
    times.push({ label: translate('Monday {time}', { time: shortTimeText(monday) }), at: monday });
  return times;
}
