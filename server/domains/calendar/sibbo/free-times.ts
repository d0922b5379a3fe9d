/** Finds times at which nobody has anything on. */
import { daysAfter, momentOf } from '#server/core/days.ts';
import type { VavadoHours } from '#shared/records/settings.ts';

/** In ms. */
export type Span = { start: number; end: number };

type Wanted = {
  from: string;
  to: string;
  timeZone: string;
  hours: VavadoHours;
  minutes: number;
  busy: readonly Span[];
  /** Nothing begins before that moment. */
  after: number;
  most: number;
};

const MINUTE = 60_000;
/** People agree on half hours. */
const STEP = 30 * MINUTE;

/** Some of each day, from its morning to its evening, so that there is a choice. */
export function freeTimes({ from, to, timeZone, hours, minutes, busy, after, most }: Wanted): Span[] {
  const days: Span[][] = [];
  for (let day = from; day <= to; day = daysAfter(day, 1)) {
    if (!hours.days.includes(new Date(`${day}T12:00:00Z`).getUTCDay())) continue;
    const [opens, closes] = [hours.start, hours.end].map((time) => momentOf(`${day}T${time}`, timeZone));
    const free = startsBetween(opens ?? 0, (closes ?? 0) - minutes * MINUTE)
      .map((start) => ({ start, end: start + minutes * MINUTE }))
      .filter((time) => time.start >= after && !busy.some((other) => overlap(time, other)));
    if (free.length > 0) days.push(free);
  }
  const each = Math.max(FEWEST_A_DAY, Math.floor(most / Math.max(1, days.length)));
  return days.flatMap((free) => spread(free, each)).slice(0, most);
}

const FEWEST_A_DAY = 3;

function startsBetween(first: number, last: number): number[] {
  const count = Math.max(0, Math.floor((last - first) / STEP) + 1);
  return Array.from({ length: count }, (_, step) => first + step * STEP);
}

export const overlap = (one: Span, other: Span): boolean => one.start < other.end && other.start < one.end;

/** So many of them, as far apart as they can be. */
function spread<One>(all: readonly One[], most: number): One[] {
  if (all.length <= most) return [...all];
  return Array.from({ length: most }, (_, place) =>
    all.at(Math.round((place * (all.length - 1)) / (most - 1))),
  ).filter((one) => one !== undefined);
}
