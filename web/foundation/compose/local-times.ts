/** Days and times on the clock where the person is. */

const digits = (value: number, length = 2) => String(value).padStart(length, '0');

/** `2026-03-07` */
export function dateKey(time: Date): string {
  return `${digits(time.getFullYear(), 4)}-${digits(time.getMonth() + 1)}-${digits(time.getDate())}`;
}

/** `2026-03-07T09:05`, as fields for a date and a time hold it. */
export function dateTimeInputValue(time: Date): string {
  return `${dateKey(time)}T${digits(time.getHours())}:${digits(time.getMinutes())}`;
}

/** So many calendar days later at that hour, whether or not the clocks change in between. */
export function dayAtHour(time: Date, days: number, hour: number): Date {
  return new Date(time.getFullYear(), time.getMonth(), time.getDate() + days, hour);
}

/** `2026-03-07T09:05:00+01:00` for a day and a time of day: the same moment wherever it is read. */
export function timeWithOffset(day: string, timeOfDay: string): string {
  const onClock = `${day}T${timeOfDay}:00`;
  // Unlike the date's own offset also right for a time that the clocks jump over.
  const minutes = (Date.parse(`${onClock}Z`) - Date.parse(onClock)) / 60_000;
  const distance = Math.abs(minutes);
  const sign = minutes < 0 ? '-' : '+';
  return `${onClock}${sign}${digits(Math.floor(distance / 60))}:${digits(distance % 60)}`;
}
