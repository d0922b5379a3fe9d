/*
 * Names the choices for putting a ticket off and turns each into a moment, counted from the
 * server-corrected present by default.
 */
import { HOUR_MS } from '#shared/vocabulary/durations.ts';
import { type Word, wordKey } from '#shared/words.ts';
import { dayAtHour } from '#web/foundation/compose/local-times.ts';
import { rightNow } from '#web/foundation/server-clock.ts';

export const SNOOZE_CHOICES = ['today', 'tomorrow', 'week', 'pick'] as const;
export type SnoozeChoice = (typeof SNOOZE_CHOICES)[number];

export const SNOOZE_LABELS: Record<SnoozeChoice, Word> = {
  today: wordKey('Later today (in 3 hours)'),
  tomorrow: wordKey('Tomorrow morning, 9:00'),
  week: wordKey('Next Monday, 9:00'),
  pick: wordKey('Pick a date and time'),
};

/** `picked`: what the date-and-time field holds. Null when that is no time. */
export function snoozeTime(choice: SnoozeChoice, picked: string, now = rightNow()): Date | null {
  if (choice === 'today') return new Date(now.getTime() + 3 * HOUR_MS);
  if (choice === 'tomorrow') return dayAtHour(now, 1, 9);
  // Days until the next Monday, with Sunday as 0: Sunday gives 8 % 7 = 1, Wednesday 5. Monday
  // gives 0, which `|| 7` turns into a full week.
  if (choice === 'week') return dayAtHour(now, (8 - now.getDay()) % 7 || 7, 9);
  // A value without a zone is read as local time.
  const time = new Date(picked);
  return Number.isNaN(time.getTime()) ? null : time;
}
