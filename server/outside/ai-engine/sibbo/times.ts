/** Days and times as people name them, by their own clocks. */
import { clockTimeAt, daysAfter, momentOf, weekdayOf } from '#server/core/days.ts';
import type { AgentEngineInput } from '#shared/rules/sibbo-engine.ts';
import { saidTimes } from '../said-times.ts';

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
const COUNTS: Readonly<Record<string, number>> = { a: 1, an: 1, one: 1, two: 2, three: 3, 'half an': 0.5 };
const LENGTH = /,? ?\b(?:for )?(half an|an?|one|two|three|\d{1,3}(?:\.5)?) ?(hours?|h|minutes?|mins?)\b/i;

/** Nothing where no day or time is named. */
export function timeIn(said: string, { when }: Pick<AgentEngineInput, 'when'>): NamedTime | undefined {
  const zone = when.timeZone ?? 'UTC';
  const [time] = saidTimes(said, clockTimeAt(Date.parse(when.now), zone));
  if (!time) return undefined;
  const { text, clock, hasHour, minutes } = time;
  return {
    text,
    day: clock.slice(0, 10),
    start: hasHour ? new Date(momentOf(clock, zone)).toISOString() : null,
    minutes: minutes && minutes > 0 ? inRange(minutes) : null,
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
