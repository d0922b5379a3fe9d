/**
 * Whoever chooses another time for an appointment sends a reply that names that time. So the AI engine leaves a place for it, such as
 * `{time:de}`, with the language of the reply.
 */
const PLACE = /\{time(?::([A-Za-z]{2,3}(?:-[A-Za-z0-9]{2,8})*))?\}/g;

/** `places`: what stands for the time, and the words that took its place. */
export type Written = { text: string; places: { place: string; words: string }[] };

export function withTime(
  template: string,
  { start, timeZone, video }: { start: string; timeZone: string; video: boolean },
): Written {
  const places = new Map<string, string>();
  const text = template.replaceAll(PLACE, (place, language?: string) => {
    const words = timeIn(language, start, { timeZone, ...(video && { timeZoneName: 'short' }) });
    places.set(place, words);
    return words;
  });
  return { text, places: [...places].map(([place, words]) => ({ place, words })) };
}

/** The person has written on: where the time still stands, it may still change. */
export const withPlaces = (text: string, { places }: Pick<Written, 'places'>): string =>
  places.reduce((written, { place, words }) => written.replaceAll(words, place), text);

export const hasPlace = (template: string): boolean => template.search(PLACE) >= 0;

/** Customers elsewhere live by other clocks, so video calls name the time zone. */
function timeIn(language: string | undefined, start: string, more: Intl.DateTimeFormatOptions): string {
  const options = {
    weekday: 'long',
    day: 'numeric',
    month: 'long',
    hour: 'numeric',
    minute: '2-digit',
    ...more,
  } as const;
  try {
    return new Intl.DateTimeFormat(language ?? 'en', options).format(Date.parse(start));
  } catch {
    return new Intl.DateTimeFormat('en', options).format(Date.parse(start));
  }
}
