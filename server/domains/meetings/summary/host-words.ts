/**
 * What stands between a meeting's own words where others read them: headings and days, in the language of the host, who puts them
 * there.
 */
import { languageOf } from '#server/domains/people/public/language.ts';
import { ts } from '#shared/i18n-server/ts.ts';
import type { MeetingRow } from '../meetings.ts';

export type HostWords = ReturnType<typeof hostWords>;

const DAY = { weekday: 'long', month: 'long', day: 'numeric' } as const;

export function hostWords({ hostId, announcedAt, createdAt, timeZone }: MeetingRow) {
  const language = languageOf(hostId);
  const day = (time: string, zone: string, options: Intl.DateTimeFormatOptions = DAY) =>
    new Intl.DateTimeFormat(language, { ...options, timeZone: zone }).format(new Date(time));
  return {
    say: (text: string, values?: Record<string, string>) => ts(language, text, values),
    /** `options`: how to write the day on which it was held. */
    title: (options?: Intl.DateTimeFormatOptions) =>
      ts(language, 'Meeting on {date}', {
        date: day(announcedAt ?? createdAt, timeZone ?? 'UTC', options),
      }),
    /** For a day such as 2026-11-03. */
    dayText: (on: string, options?: Intl.DateTimeFormatOptions) => day(on, 'UTC', options),
    numberText: (value: number) => value.toLocaleString(language),
  };
}
