import { monthText } from '#web/foundation/format.ts';

/** As `2027-01-31`, by the clock on the person's wall. */
export const dayText = (date: Date): string =>
  [date.getFullYear(), date.getMonth() + 1, date.getDate()]
    .map((number) => String(number).padStart(2, '0'))
    .join('-');

/** This month from today on, and the next two from their first day. */
export function calendarMonthChoices(today: Date): { start: string; name: string }[] {
  const [year, month] = [today.getFullYear(), today.getMonth()];
  return [today, new Date(year, month + 1, 1), new Date(year, month + 2, 1)].map((day) => ({
    start: dayText(day),
    name: monthText(day),
  }));
}
