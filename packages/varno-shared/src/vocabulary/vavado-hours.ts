import type { VavadoHours } from '../records/settings.ts';

/** Whether a moment lies within the organization's hours, by the clocks of its own time zone. */
export function isWithinHours({ days, start, end }: VavadoHours, timezone: string, moment: Date): boolean {
  const parts = new Intl.DateTimeFormat('en-GB', {
    timeZone: timezone,
    weekday: 'short',
    hour: '2-digit',
    minute: '2-digit',
    hourCycle: 'h23',
  }).formatToParts(moment);
  const part = (type: Intl.DateTimeFormatPartTypes) => parts.find((one) => one.type === type)?.value ?? '';
  const time = `${part('hour')}:${part('minute')}`;
  return days.includes(WEEKDAYS.indexOf(part('weekday'))) && time >= start && time < end;
}

const WEEKDAYS = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat'];
