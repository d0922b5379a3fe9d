/**
 * Days and times as people say them in English, by their own clocks. The parser's idea of what is to come depends on where this
 * computer stands, so only its reading of the words counts, and what is to come is found here.
 */
import { casual } from 'chrono-node';
import { DAY_MS } from '#shared/vocabulary/durations.ts';

export type SaidTime = {
  /** How they said it. */
  text: string;
  /** What their clocks will show, such as 2026-11-03T14:05. */
  clock: string;
  /** Without an hour that they said, the clock's is only a guess. */
  hasHour: boolean;
  /** From a time to another one. */
  minutes: number | null;
};

type Found = ReturnType<typeof casual.parse>[number];
type Parts = Found['start'];

const HALF_A_DAY_MS = DAY_MS / 2;
const MINUTE = 60_000;

/** `clock`: what theirs show now. */
export function saidTimes(said: string, clock: string): SaidTime[] {
  const now = Date.parse(`${clock}:00Z`);
  return casual.parse(said, { instant: new Date(now), timezone: 0 }).map((found) => {
    const { text, start, end } = found;
    const hasHour = start.isCertain('hour');
    const at = toCome(found, shownBy(start) + (isAfternoon(found) ? HALF_A_DAY_MS : 0), now);
    const length = end ? ((shownBy(end) - shownBy(start)) / MINUTE) % (HALF_A_DAY_MS / MINUTE) : null;
    return { text, clock: new Date(at).toISOString().slice(0, 16), hasHour, minutes: length };
  });
}

/** Each part as it was read: made into a moment, it would go by the clocks of this computer. */
const shownBy = (parts: Parts): number =>
  Date.UTC(
    parts.get('year') ?? 0,
    (parts.get('month') ?? 1) - 1,
    parts.get('day') ?? 1,
    parts.get('hour') ?? 0,
    parts.get('minute') ?? 0,
  );

/** Nobody comes at three in the night. "03:00" is how clocks say it, and "tomorrow morning at 6" is no evening. */
function isAfternoon({ text, start }: Found): boolean {
  const isOpen = start.isCertain('hour') && !start.isCertain('meridiem') && !/\b0\d:|morning/i.test(text);
  const hour = start.get('hour') ?? 0;
  return isOpen && hour > 0 && hour < 7;
}

function toCome({ text, start }: Found, at: number, now: number): number {
  const isKnown = (part: Parameters<Parts['isCertain']>[0]) => start.isCertain(part);
  const day = Math.floor(at / DAY_MS);
  const today = Math.floor(now / DAY_MS);
  if (isKnown('year') || /^(?:last|past)\b/i.test(text)) return at;
  if (isKnown('month')) {
    // All of today is still to come: nobody means a year later.
    const date = new Date(at);
    return day < today ? date.setUTCFullYear(date.getUTCFullYear() + 1) : at;
  }
  if (isKnown('day')) return at;
  if (isKnown('weekday')) {
    // "Monday", said on a Monday, is the next one, unless its hour is still to come.
    const isOver = day < today || (day === today && !(isKnown('hour') && at > now));
    return isOver ? at + 7 * DAY_MS : at;
  }
  return at <= now ? at + DAY_MS : at;
}
