/** Where sound can be cut without tearing a word. */
const WINDOW_S = 0.1;
/** Between two words, for as long as somebody draws breath. */
const IS_QUIET = 0.2;
/** What a microphone hears of nothing at all. */
const NOTHING = 30;

/** How loud each tenth of a second is. */
export function loudness(samples: Int16Array, rate: number): number[] {
  const size = Math.round(rate * WINDOW_S);
  const levels: number[] = [];
  for (let from = 0; from < samples.length; from += size) {
    const to = Math.min(from + size, samples.length);
    let sum = 0;
    for (let at = from; at < to; at++) sum += (samples[at] ?? 0) ** 2;
    levels.push(Math.sqrt(sum / (to - from)));
  }
  return levels;
}

export const isSilence = (levels: readonly number[]): boolean => levels.every((level) => level < NOTHING);

/**
 * The latest sample of a quiet moment in the second half; null where people talk without a break. `insists`: then it takes the
 * quietest moment there is.
 */
export function quietPlace(samples: Int16Array, rate: number, insists: boolean): number | null {
  const levels = loudness(samples, rate);
  const loudest = Math.max(...levels);
  const first = Math.floor(levels.length / 2);
  const place = (window: number) => Math.min(samples.length, Math.round((window + 0.5) * rate * WINDOW_S));
  // The last window may be only the beginning of a word.
  for (let window = levels.length - 2; window >= first; window--) {
    if ((levels[window] ?? 0) <= Math.max(loudest * IS_QUIET, NOTHING)) return place(window);
  }
  if (!insists) return null;
  const later = levels.slice(first, -1);
  return place(first + later.indexOf(Math.min(...later)));
}
