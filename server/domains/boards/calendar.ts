/** A month to plan on, with a box for each day, and a page for the week; both begin as the language's weeks do. */
import type { TemplateItem } from '#shared/boards/templates.ts';
import { worldHeight, worldWidth } from '#shared/vocabulary/boards.ts';

type Box = Pick<TemplateItem, 'x' | 'y' | 'w' | 'h'> & { label: string };

const DAYS_IN_WEEK = 7;
const EDGE = 100;
const GAP = 40;

const cellSize = (room: number, count: number) => Math.floor((room - 2 * EDGE - (count - 1) * GAP) / count);
const columnWidth = cellSize(worldWidth, DAYS_IN_WEEK);

/** `start`: the first day, as `2027-01-31`. `locale`: the language that names the days. */
export function calendarPages(start: string, locale = 'en'): { month: Box[]; week: Box[] } {
  const language = knownLocale(locale);
  const first = new Date(`${start}T00:00:00Z`);
  const days = daysOfMonthFrom(first);
  // Monday is 1 and Sunday 7.
  const { firstDay } = (
    new Intl.Locale(language) as Intl.Locale & { getWeekInfo: () => { firstDay: number } }
  ).getWeekInfo();
  const before = (first.getUTCDay() - firstDay + 2 * DAYS_IN_WEEK) % DAYS_IN_WEEK;
  const height = cellSize(worldHeight, Math.ceil((before + days.length) / DAYS_IN_WEEK));
  const nameOf = (options: Intl.DateTimeFormatOptions) => {
    const format = new Intl.DateTimeFormat(language, { ...options, timeZone: 'UTC' });
    return (day: Date) => format.format(day);
  };
  const dayName = nameOf({ weekday: 'short', day: 'numeric', month: 'short' });
  const weekdayName = nameOf({ weekday: 'long' });
  const column = (place: number) => EDGE + (place % DAYS_IN_WEEK) * (columnWidth + GAP);
  return {
    month: days.map((day, index) => {
      const row = Math.floor((before + index) / DAYS_IN_WEEK);
      const y = EDGE + row * (height + GAP);
      return { label: dayName(day), x: column(before + index), y, w: columnWidth, h: height };
    }),
    week: Array.from({ length: DAYS_IN_WEEK }, (_, place) => {
      const day = new Date(first);
      day.setUTCDate(first.getUTCDate() - before + place);
      return {
        label: weekdayName(day),
        x: column(place),
        y: EDGE,
        w: columnWidth,
        h: worldHeight - 2 * EDGE,
      };
    }),
  };
}

function knownLocale(locale: string): string {
  try {
    return Intl.DateTimeFormat.supportedLocalesOf(locale)[0] ?? 'en';
  } catch {
    return 'en';
  }
}

/** Up to the day before the same one of the next month, or to its last day where it is shorter. */
function daysOfMonthFrom(first: Date): Date[] {
  const [year, month, date] = [first.getUTCFullYear(), first.getUTCMonth(), first.getUTCDate()];
  const lastOfNext = new Date(Date.UTC(year, month + 2, 0)).getUTCDate();
  const end = Date.UTC(year, month + 1, Math.min(date, lastOfNext + 1));
  const days: Date[] = [];
  for (const day = new Date(first); day.getTime() < end; day.setUTCDate(day.getUTCDate() + 1)) {
    days.push(new Date(day));
  }
  return days;
}
