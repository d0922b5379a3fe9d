/** Times, sizes, counts and money in words, in the language in use. Times come as the server's ISO texts. */

import type { Language } from '#shared/languages.ts';
import { coinDigits, moneyWith } from '#shared/texts/money.ts';
import { DAY_MS, MINUTE_MS } from '#shared/vocabulary/durations.ts';
import { serverNow } from './server-clock.ts';
import { timeZoneInUse } from './time-zones.ts';
import { asEnglish, currentLanguage, translate, withCommas, withDots } from './words.ts';

/**
 * A format takes longer to make than to use, and lists use hundreds. Each is kept until the language changes, or
 * the clock: laptops travel while the app stays open.
 */
function kept<Format>(make: (language: Language) => Format): () => Format {
  let format: Format;
  let madeFor = '';
  return () => {
    const language = currentLanguage();
    const needed = `${language} ${timeZoneInUse()} ${new Date().getTimezoneOffset()}`;
    if (needed !== madeFor) {
      format = make(language);
      madeFor = needed;
    }
    return format;
  };
}

/** German clocks would say 6:09 alone and 06:09 beside a weekday or a date: they always say 06:09. */
const keptDateFormat = (options: Intl.DateTimeFormatOptions) =>
  kept((language) => {
    const hour = language === 'de' && options.hour ? '2-digit' : options.hour;
    return new Intl.DateTimeFormat(language, { ...options, hour });
  });

const mediumDate = keptDateFormat({ dateStyle: 'medium' });
const longDate = keptDateFormat({ dateStyle: 'long' });
const mediumDateTime = keptDateFormat({ dateStyle: 'medium', timeStyle: 'short' });
const clock = keptDateFormat({ hour: 'numeric', minute: '2-digit' });
const evenClock = keptDateFormat({ hour: '2-digit', minute: '2-digit' });
const weekday = keptDateFormat({ weekday: 'short' });
const longWeekday = keptDateFormat({ weekday: 'long' });
const dayTime = keptDateFormat({ weekday: 'short', hour: 'numeric', minute: '2-digit' });
const wholeDay = keptDateFormat({ weekday: 'long', month: 'long', day: 'numeric' });
const weekdayAndDay = keptDateFormat({ weekday: 'short', month: 'short', day: 'numeric' });
const weekdayDateTime = keptDateFormat({
  weekday: 'short',
  month: 'short',
  day: 'numeric',
  hour: 'numeric',
  minute: '2-digit',
});
const dayAndMonth = keptDateFormat({ day: 'numeric', month: 'short' });
const numericDate = keptDateFormat({});
const monthAndYear = keptDateFormat({ month: 'long', year: 'numeric' });
const dayOfTheMonth = keptDateFormat({ day: 'numeric' });
const dayMonthAndYear = keptDateFormat({ day: 'numeric', month: 'short', year: 'numeric' });
/** Of a day without a clock, which no time zone moves to another one. */
const dayInUtc = keptDateFormat({ month: 'short', day: 'numeric', timeZone: 'UTC' });
const fromNow = kept((language) => new Intl.RelativeTimeFormat(language, { numeric: 'auto' }));
const nameList = kept((language) => new Intl.ListFormat(language));
const wholeNumber = kept((language) => new Intl.NumberFormat(language, { maximumFractionDigits: 0 }));
const oneDecimal = kept((language) => new Intl.NumberFormat(language, { maximumFractionDigits: 1 }));
const exactDecimal = kept(
  (language) => new Intl.NumberFormat(language, { minimumFractionDigits: 1, maximumFractionDigits: 1 }),
);
const fewDecimals = kept((language) => new Intl.NumberFormat(language, { maximumFractionDigits: 3 }));
const moneyFormats = kept(() => new Map<string, Intl.NumberFormat>());

export const formatDate = (time: string): string => mediumDate().format(new Date(time));

/** A day such as 2026-11-03, which no time zone moves to another one. */
export const atNoon = (day: string): string => `${day}T12:00:00`;

/** `day`: the first one of a week, such as 2026-11-02. */
export const weekOfText = (day: string): string =>
  translate('Week of {date}', { date: dayInUtc().format(new Date(`${day}T12:00:00Z`)) });

/** "Mar 3", for a moment whose day counts in UTC. */
export const dayOfUtc = (time: string): string => dayInUtc().format(new Date(time));

/** "Tue, Mar 3" */
export const shortDayText = (time: string): string => weekdayAndDay().format(new Date(time));

/** "Tuesday, March 3" */
export const wholeDayText = (time: string): string => wholeDay().format(new Date(time));

/** "Mar 3" */
export const dayWithoutYear = (time: string): string => dayAndMonth().format(new Date(time));

/** "3 to Mar 9", or "Feb 28 to Mar 6": days such as 2026-03-03. */
export function dayRangeText(from: string, to: string): string {
  const first = from.slice(0, 7) === to.slice(0, 7) ? dayOfTheMonth() : dayAndMonth();
  return translate('{from} to {to}', {
    from: first.format(new Date(atNoon(from))),
    to: dayWithoutYear(atNoon(to)),
  });
}

/** "Mar 3, 2026" */
export const dayWithYear = (time: string): string => dayMonthAndYear().format(new Date(time));

/** "3/9/2026" */
export const numericDay = (date: Date): string => numericDate().format(date);

/** "March 2026" */
export const monthText = (date: Date): string => monthAndYear().format(date);

/** With the month's whole name. */
export const formatLongDate = (time: string): string => longDate().format(new Date(time));

export const formatDateTime = (time: string): string => mediumDateTime().format(new Date(time));

/** The time on the clock: "4:30 PM". */
export const shortTimeText = (time: string | Date): string => clock().format(new Date(time));

/** The same in lists of times, all equally long: "04:30 PM". */
export const evenTimeText = (time: string): string => evenClock().format(new Date(time));

/** "Sun" for 0, up to "Sat". */
export const weekdayText = (day: number): string => weekday().format(new Date(2023, 0, 1 + day));

/** "Tuesday" */
export const longWeekdayText = (time: string): string => longWeekday().format(new Date(time));

/** Within the next days: "Fri 9:00 AM". */
export const shortDayTime = (time: string): string => dayTime().format(new Date(time));

/** "Tue, Mar 3, 9:05 AM" */
export const shortDateTime = (time: string): string => weekdayDateTime().format(new Date(time));

/** A time to come: "today 4:30 PM", "Fri 9:00 AM". */
export function dueTime(time: string, now = serverNow()): string {
  const due = new Date(time);
  const atClock = clock().format(due);
  // Days are not all equally long: the clocks change.
  const days = Math.round((midnight(due) - midnight(new Date(now))) / DAY_MS);
  if (days === 0) return translate('today {time}', { time: atClock });
  if (days === 1) return translate('tomorrow {time}', { time: atClock });
  if (days > 1 && days < 7) return `${weekday().format(due)} ${atClock}`;
  return withCommas([dayAndMonth().format(due), atClock]);
}

const midnight = (date: Date) => new Date(date).setHours(0, 0, 0, 0);

export const isSameDay = (a: string, b: string): boolean => midnight(new Date(a)) === midnight(new Date(b));

/** The day that heads what happened then: "Today", "Tuesday, March 3". */
export function dayLabel(time: string, now = serverNow()): string {
  const day = new Date(time);
  const daysAgo = Math.round((midnight(new Date(now)) - midnight(day)) / DAY_MS);
  if (daysAgo === 0) return translate('Today');
  return daysAgo === 1 ? translate('Yesterday') : wholeDay().format(day);
}

/** Days and times by the clocks of a time zone, or by those here where nobody knows it. */
export function clockIn(timeZone: string) {
  const format = (options: Intl.DateTimeFormatOptions, language: string = currentLanguage()) => {
    try {
      return new Intl.DateTimeFormat(language, { ...options, timeZone });
    } catch {
      return new Intl.DateTimeFormat(language, options);
    }
  };
  const [days, wholeDays, longDays, clocks, evenClocks] = [
    // The one language that writes 2026-11-03.
    format({ dateStyle: 'short' }, 'sv-SE'),
    format({ weekday: 'long', month: 'long', day: 'numeric' }),
    format({ month: 'long', day: 'numeric', year: 'numeric' }),
    format({ hour: 'numeric', minute: '2-digit' }),
    format({ hour: '2-digit', minute: '2-digit', hourCycle: 'h23' }),
  ];
  const zone = format({ timeZoneName: 'long' });
  return {
    /** "Central European Standard Time", where the clocks there show something else than those here. */
    zoneAt: (time: string): string | null => {
      const moment = Date.parse(time);
      if (evenClock().format(moment) === format({ hour: '2-digit', minute: '2-digit' }).format(moment))
        return null;
      return zone.formatToParts(moment).find(({ type }) => type === 'timeZoneName')?.value ?? null;
    },
    /** 2026-11-03 */
    day: (time: string) => days.format(Date.parse(time)),
    /** "Tuesday, March 3" */
    wholeDay: (time: string) => wholeDays.format(Date.parse(time)),
    /** "March 3, 2026" */
    longDate: (time: string) => longDays.format(Date.parse(time)),
    /** "4:30 PM" */
    time: (time: string) => clocks.format(Date.parse(time)),
    /** "16:30" in every language. */
    time24: (time: string) => evenClocks.format(Date.parse(time)),
  };
}

/** How long ago, for lists: "5 min ago", "Tue", "Mar 4". */
export function agoText(time: string, now = serverNow()): string {
  const date = new Date(time);
  const age = now - date.getTime();
  const min = Math.round(age / MINUTE_MS);
  if (min < 1) return translate('just now');
  if (min < 60) return translate('{min} min ago', { min });
  const h = Math.round(min / 60);
  if (h < 24) return translate('{h} h ago', { h });
  if (age < 6 * DAY_MS) return weekday().format(date);
  return (age > 300 * DAY_MS ? dayMonthAndYear() : dayAndMonth()).format(date);
}

/** The same with the clock time: "5 min ago · 9:05 AM", "Tue, 9:05 AM". */
export function agoWithTime(time: string, now = serverNow()): string {
  const date = new Date(time);
  const join = now - date.getTime() < DAY_MS ? withDots : withCommas;
  return join([agoText(time, now), clock().format(date)]);
}

/** A time before or after now, in whole words: "in 5 minutes", "yesterday". */
export function relativeTime(time: string, now = serverNow()): string {
  const seconds = Math.round((new Date(time).getTime() - now) / 1000);
  const distance = Math.abs(seconds);
  if (distance < 45) return fromNow().format(0, 'second');
  if (distance < 45 * 60) return fromNow().format(Math.round(seconds / 60), 'minute');
  if (distance < 22 * 3600) return fromNow().format(Math.round(seconds / 3600), 'hour');
  return fromNow().format(Math.round(seconds / 86_400), 'day');
}

/** How long something still lasts, rounded up: "5 min", "2 h". */
export function expiresInText(time: string, now = serverNow()): string {
  const minutes = Math.max(1, Math.ceil((new Date(time).getTime() - now) / MINUTE_MS));
  if (minutes < 60) return translate('{n} min', { n: minutes });
  return translate('{n} h', { n: Math.ceil(minutes / 60) });
}

/** "Ann, Ben, and Eve" */
export const listText = (names: readonly string[]): string => nameList().format(names);

/** A whole number, with its digits in groups. */
export const formatNumber = (number: number): string => wholeNumber().format(number);

/** Of something sold: "1.5". */
export const quantityText = (quantity: number): string => fewDecimals().format(quantity);

export const countText = (count: number): string => (count > 99 ? '99+' : String(count));

export function formatSize(bytes: number): string {
  const kilobytes = bytes / 1024;
  if (kilobytes < 1024) {
    const n = bytes > 0 ? Math.max(1, kilobytes) : 0;
    return translate('{n} KB', { n: wholeNumber().format(n) });
  }
  const megabytes = kilobytes / 1024;
  if (megabytes < 1024) return translate('{n} MB', { n: wholeNumber().format(megabytes) });
  return translate('{n} GB', { n: oneDecimal().format(megabytes / 1024) });
}

/** The size of one file, in the detail that tells two of them apart. */
export function formatFileSize(bytes: number): string {
  if (bytes < 1024) return translate('{n} B', { n: wholeNumber().format(bytes) });
  if (bytes < 1024 * 1024) return translate('{n} KB', { n: wholeNumber().format(bytes / 1024) });
  const megabytes = bytes / 1024 / 1024;
  const format = megabytes < 10 ? exactDecimal() : wholeNumber();
  return translate('{n} MB', { n: format.format(megabytes) });
}

/** `whole`: without the digits behind the point. */
function moneyFormat(currency: string, whole = false): Intl.NumberFormat {
  const formats = moneyFormats();
  const code = currency.toUpperCase();
  const name = whole ? `${code} whole` : code;
  let format = formats.get(name);
  if (!format) {
    const digits = whole && { minimumFractionDigits: 0, maximumFractionDigits: 0 };
    format = new Intl.NumberFormat(currentLanguage(), { style: 'currency', currency: code, ...digits });
    formats.set(name, format);
  }
  return format;
}

/** How many digits a currency's smaller coins take: 2 for most, 0 where there are none. */
export const minorDigits = (currency: string): number => coinDigits(moneyFormat(currency));

/** An amount such as 12.5, with `currency` as its three-letter code. Cents show only where there are some. */
export const formatAmount = (amount: number, currency: string): string =>
  signInOrder(moneyFormat(currency, Number.isInteger(amount)).format(amount));

/** The same in the currency's smallest coins, which are cents, or yen. */
export const formatMoney = (minorUnits: number, currency: string): string =>
  formatAmount(minorUnits / 10 ** coinDigits(moneyFormat(currency)), currency);

/** The same as bills have it: with all its digits, and none where a currency has no smaller coins. */
export const moneyText = (minorUnits: number, currency: string): string =>
  signInOrder(moneyWith(moneyFormat(currency), minorUnits));

/** On pages from right to left "CA$" would read "$CA". */
const signInOrder = (money: string): string => money.replace(/[A-Z]+\p{Sc}/u, (sign) => asEnglish(sign));
