/*
 * Tells whether a moment falls into somebody's quiet hours, as the clock of their zone shows it.
 * The moment becomes a weekday and a minute there, which are then held against the chosen span and
 * days. Formatters are kept by zone for later calls.
 */
import type { NotificationSettings } from '#shared/records/notifications.ts';

type QuietHours = Pick<NotificationSettings, 'quiet' | 'quietFrom' | 'quietTo' | 'quietDays'>;

/** A quiet night belongs to the day on which it begins. */
export function isQuiet(
  { quiet, quietFrom, quietTo, quietDays }: QuietHours,
  zone: string,
  at: number,
): boolean {
  // Equal times mean no quiet at all, not a whole day.
  if (!quiet || quietFrom === quietTo) return false;
  const { day, minute } = clockIn(zone, at);
  const begins = (on: number) => (quietDays & (1 << on)) !== 0;
  // The start belongs to the span, the end does not.
  if (quietFrom < quietTo) return begins(day) && minute >= quietFrom && minute < quietTo;
  const dayBefore = (day + 6) % 7;
  // Saturday 06:59 is quiet after a Friday night from 22:00 to 07:00: 419 < 420, and the day
  // before is Friday.
  return (minute >= quietFrom && begins(day)) || (minute < quietTo && begins(dayBefore));
}

/**
 * The order gives the bit numbers of quietDays, and the names must match what en-GB formats.
 */
const DAYS = ['Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat', 'Sun'];
const clocks = new Map<string, Intl.DateTimeFormat>();

/** The day of the week, Monday being 0, and the minute of that day. */
function clockIn(zone: string, at: number): { day: number; minute: number } {
  const parts = new Map(
    clockOf(zone)
      .formatToParts(at)
      .map(({ type, value }) => [type, value]),
  );
  const minute = Number(parts.get('hour')) * 60 + Number(parts.get('minute'));
  return { day: DAYS.indexOf(parts.get('weekday') ?? ''), minute };
}

function clockOf(zone: string): Intl.DateTimeFormat {
  const known = clocks.get(zone);
  if (known) return known;
  // An unknown zone is read as UTC, and remembered that way.
  const made = makeClock(zone) ?? makeClock('UTC') ?? new Intl.DateTimeFormat();
  clocks.set(zone, made);
  return made;
}

/** Browsers may know zones that the server does not. */
function makeClock(timeZone: string): Intl.DateTimeFormat | undefined {
  try {
    // With h23 midnight is hour 0, not 24, so minutes stay within 0 to 1439.
    return new Intl.DateTimeFormat('en-GB', {
      timeZone,
      weekday: 'short',
      hour: '2-digit',
      minute: '2-digit',
      hourCycle: 'h23',
    });
  } catch {
    return undefined;
  }
}
