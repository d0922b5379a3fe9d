/** Days and times as people name them, by the clocks of their organization. */
import { casual } from 'chrono-node';
import { clockTimeAt, daysAfter, momentOf, weekdayOf } from '#server/core/days.ts';
import type { AgentEngineInput } from '#shared/rules/sibbo-engine.ts';

type NamedTime = {
  /** How they said it. */
  text: string;
  day: string;
  /** Where they named an hour. */
  start: string | null;
  /** Where they said how long. */
  minutes: number | null;
};

const MINUTES = { least: 15, most: 480 };
const HALF_A_DAY = 12 * 60;
const COUNTS: Readonly<Record<string, number>> = { a: 1, an: 1, one: 1, two: 2, three: 3, 'half an': 0.5 };
const LENGTH = /,? ?\b(?:for )?(half an|an?|one|two|three|\d{1,3}(?:\.5)?) ?(hours?|h|minutes?|mins?)\b/i;

/** Nothing where no day or time is named. */
export function timeIn(said: string, { when }: Pick<AgentEngineInput, 'when'>): NamedTime | undefined {
  const zone = when.timeZone ?? 'UTC';
  // It reads times as those of this computer, so it gets the clocks of theirs for UTC.
  const clock = new Date(`${clockTimeAt(Date.parse(when.now), zone)}:00Z`);
  const [time] = casual.parse(said, { instant: clock, timezone: 0 }, { forwardDate: true });
  if (!time) return undefined;
  const { text, start, end } = time;
  const hour = start.get('hour') ?? 0;
  // Nobody comes at three in the night. "03:00" is how clocks say it.
  const isAfternoon =
    start.isCertain('hour') && !start.isCertain('meridiem') && hour > 0 && hour < 7 && !/\b0\d:/.test(text);
  const shown = new Date(start.date().getTime() + (isAfternoon ? HALF_A_DAY * 60_000 : 0)).toISOString();
  const until = end ? ((end.date().getTime() - start.date().getTime()) / 60_000) % HALF_A_DAY : 0;
  return {
    text,
    day: shown.slice(0, 10),
    start: start.isCertain('hour') ? new Date(momentOf(shown.slice(0, 16), zone)).toISOString() : null,
    minutes: until > 0 ? inRange(until) : null,
  };
}

/** "for 2 hours", taken out of the words. */
export function lengthIn(said: string): { minutes: number | null; rest: string } {
  const [text = '', count = '', unit = ''] = LENGTH.exec(said) ?? [];
  if (text === '') return { minutes: null, rest: said };
  const n = COUNTS[count.toLowerCase()] ?? Number(count);
  return { minutes: inRange(/^h/i.test(unit) ? n * 60 : n), rest: said.replace(text, '') };
}

const inRange = (minutes: number): number =>
  Math.min(MINUTES.most, Math.max(MINUTES.least, Math.round(minutes)));

type Days = { from: string; to: string };
export const daysFrom = (today: string, from: number, to: number): Days => ({
  from: daysAfter(today, from),
  to: daysAfter(today, to),
});

const WEEK = ['Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday', 'Sunday'];

/** `said`: in small letters. The next seven days, where nobody says which. */
export function daysIn(said: string, input: Pick<AgentEngineInput, 'when'>): Days {
  const { today } = input.when;
  const weekday = WEEK.indexOf(weekdayOf(`${today}T12:00`));
  if (said.includes('next week')) return daysFrom(today, 7 - weekday, 13 - weekday);
  if (said.includes('this week')) return daysFrom(today, 0, 6 - weekday);
  const day = timeIn(said, input)?.day;
  return day === undefined ? daysFrom(today, 0, 6) : { from: day, to: day };
}
