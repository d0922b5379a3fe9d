import { CALENDAR_RANGES, type CalendarRange } from '#shared/vocabulary/calendars.ts';
import { HOUR_MS } from '#shared/vocabulary/durations.ts';
import { rightNow } from '#web/foundation/server-clock.ts';

export type CalendarTab = CalendarRange | 'new';

/** What is typed behind "/calendar": a tab, or "new" with the title of an event. */
export function parseCalendarText(text: string): { tab: CalendarTab; title: string } {
  const event = /^new\b\s*(.*)$/is.exec(text);
  if (event) return { tab: 'new', title: (event[1] ?? '').trim() };
  const tab = CALENDAR_RANGES.find((range) => range === text.toLowerCase()) ?? 'today';
  return { tab, title: '' };
}

const twoDigits = (number: number) => String(number).padStart(2, '0');

/** The next whole hour but one at most: at 10:20 it is from 11 to 12. It ends on the day on which it begins. */
export function usualTimes(now = rightNow()): { day: string; from: string; to: string } {
  const soon = new Date(now.getTime() + HOUR_MS);
  const hour = soon.getHours();
  return {
    day: `${soon.getFullYear()}-${twoDigits(soon.getMonth() + 1)}-${twoDigits(soon.getDate())}`,
    from: `${twoDigits(hour)}:00`,
    to: hour === 23 ? '23:59' : `${twoDigits(hour + 1)}:00`,
  };
}
