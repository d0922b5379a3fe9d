/** Finds times at which nobody has anything on. */

import { daysAfter, momentOf, startOfDay } from '#server/core/days.ts';
import type { VavadoHours } from '#shared/records/settings.ts';
import { MINUTE_MS } from '#shared/vocabulary/durations.ts';

/** In ms. */
export type Span = { start: number; end: number };

type Wanted = {
  /** Days as `timeZone` counts them. */
  from: string;
  to: string;
  timeZone: string;
  hours: VavadoHours;
  /** By whose clocks these are. */
  hoursIn?: string;
  minutes: number;
  busy: readonly Span[];
  /** Nothing begins before that moment. */
  after: number;
  most: number;
};

/** People agree on half hours. */
const STEP = 30 * MINUTE_MS;

/** Some of each day, from its morning to its evening, so that there is a choice; whole hours first. */
export function freeTimes(wanted: Wanted): Span[] {
  const { from, to, timeZone, hours, hoursIn = timeZone, minutes, busy, after, most } = wanted;
  const [first, last] = [startOfDay(from, timeZone), startOfDay(daysAfter(to, 1), timeZone)];
  const days: { opens: number; free: Span[] }[] = [];
  // Elsewhere it may be another day already.
  for (let day = daysAfter(from, -1); day <= daysAfter(to, 1); day = daysAfter(day, 1)) {
    if (!hours.days.includes(new Date(`${day}T12:00:00Z`).getUTCDay())) continue;
    const opens = momentOf(`${day}T${hours.start}`, hoursIn);
    const closes = momentOf(`${day}T${hours.end}`, hoursIn);
    const free = startsBetween(opens, closes - minutes * MINUTE_MS)
      .map((start) => ({ start, end: start + minutes * MINUTE_MS }))
      .filter(
        (time) =>
          time.start >= Math.max(first, after) &&
          time.end <= last &&
          !busy.some((other) => overlap(time, other)),
      );
    if (free.length > 0) days.push({ opens, free });
  }
  // No day is missing, or it looks as if nobody had time on it. The first ones get what is over.
  const [each, over] = [Math.floor(most / days.length), most % days.length];
  return days
    .flatMap(({ opens, free }, place) => {
      const here = Math.max(1, each + (place < over ? 1 : 0));
      if (free.length <= here) return free;
      const hourly = free.filter(({ start }) => (start - opens) % (2 * STEP) === 0);
      return spread(hourly.length > 0 ? hourly : free, here);
    })
    .slice(0, most);
}

function startsBetween(first: number, last: number): number[] {
  const count = Math.max(0, Math.floor((last - first) / STEP) + 1);
  return Array.from({ length: count }, (_, step) => first + step * STEP);
}

export const overlap = (one: Span, other: Span): boolean => one.start < other.end && other.start < one.end;

/** So many of them, as far apart as they can be. */
function spread<One>(all: readonly One[], most: number): One[] {
  if (all.length <= most) return [...all];
  return Array.from({ length: most }, (_, place) =>
    all.at(Math.round((place * (all.length - 1)) / Math.max(1, most - 1))),
  ).filter((one) => one !== undefined);
}
