/** Days such as 2026-11-03, as people in a time zone count them. */
import { DAY_MS, HOUR_MS } from '#shared/vocabulary/durations.ts';
import { nowInMs } from './clock.ts';
import { Refusal } from './refusal.ts';

const clocks = new Map<string, Intl.DateTimeFormat>();
const MOST_CLOCKS = 100;

function clockIn(timeZone: string): Intl.DateTimeFormat {
  const known = clocks.get(timeZone);
  if (known) return known;
  const numbers = { month: '2-digit', day: '2-digit', hour: '2-digit', minute: '2-digit' } as const;
  try {
    // The one language that writes 2026-11-03 14:05.
    const clock = new Intl.DateTimeFormat('sv-SE', {
      timeZone,
      year: 'numeric',
      ...numbers,
      second: '2-digit',
    });
    if (clocks.size >= MOST_CLOCKS) clocks.clear();
    clocks.set(timeZone, clock);
    return clock;
  } catch {
    throw new Refusal(422, 'invalid', 'That is not a time zone.', ['timeZone']);
  }
}

/** What the clocks there show, as if it were UTC. */
function shownAt(ms: number, timeZone: string): number {
  const shown = Date.parse(`${clockIn(timeZone).format(ms).replace(' ', 'T')}Z`);
  // Years of fewer than four digits, which come while somebody types one, are written in another way.
  return Number.isNaN(shown) ? ms : shown;
}

export const dayAt = (ms: number, timeZone: string): string => clockIn(timeZone).format(ms).slice(0, 10);

/** What the clocks there show: 2026-11-03T14:05. */
export const clockTimeAt = (ms: number, timeZone: string): string =>
  clockIn(timeZone).format(ms).slice(0, 16).replace(' ', 'T');

/** In English. */
export const weekdayOf = (clockTime: string): string =>
  new Intl.DateTimeFormat('en', { weekday: 'long', timeZone: 'UTC' }).format(Date.parse(`${clockTime}:00Z`));

/** The moment in which the clocks there show this. */
export function momentOf(clockTime: string, timeZone: string): number {
  const shown = Date.parse(`${clockTime}:00Z`);
  const about = shown - (shownAt(shown, timeZone) - shown);
  // The clocks may have changed in between.
  return about - (shownAt(about, timeZone) - shown);
}

/** The moment in which the day begins there. */
export const startOfDay = (day: string, timeZone: string): number => momentOf(`${day}T00:00`, timeZone);

export const todayIn = (timeZone: string): string => dayAt(nowInMs(), timeZone);

/** The moment in which today began there. */
export const startOfTodayIn = (timeZone: string): string =>
  new Date(startOfDay(todayIn(timeZone), timeZone)).toISOString();

/** How many days ago a time was for whoever lives there: what came last evening came yesterday. */
export function countingDaysIn(timeZone: string): (time: string) => number {
  const today = Date.parse(todayIn(timeZone));
  return (time) => Math.max(0, (today - Date.parse(dayAt(Date.parse(time), timeZone))) / DAY_MS);
}

/** The latest day that is over everywhere: the last clocks to reach midnight are twelve hours behind UTC. */
export const dayOverEverywhere = (): string =>
  new Date(nowInMs() - DAY_MS - 12 * HOUR_MS).toISOString().slice(0, 10);

/** The day after so many, at the hour in which all places but a few islands have the same date. */
export const onDayAfter = (days: number): string => `${daysAfter(todayIn('UTC'), days)}T10:00:00.000Z`;

export const daysAfter = (day: string, days: number): string =>
  new Date(Date.parse(`${day}T00:00:00Z`) + days * DAY_MS).toISOString().slice(0, 10);

/** Of the day's week. */
export const mondayOf = (day: string): string =>
  daysAfter(day, -((new Date(`${day}T00:00:00Z`).getUTCDay() + 6) % 7));
