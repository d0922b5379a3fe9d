/**
 * A made-up meeting for the tests: each second has a tone of its own, so whatever is lost, doubled or swapped on the way shows in what
 * the speech engine hears.
 */
const LOWEST_HZ = 400;
const STEP_HZ = 45;
/** Then they begin anew. */
export const MOST_TONES = 50;
/** The rest of the second is quiet, as between two words. */
const SOUNDS_S = 0.75;
const LOUD = 12_000;

export const toneFrequency = (tone: number): number => LOWEST_HZ + STEP_HZ * (tone % MOST_TONES);

/** What is heard of a tone: "t12". */
export const toneName = (tone: number): string => `t${tone % MOST_TONES}`;

/** `first`: the tone with which it begins. */
export function speakTones(seconds: number, rate: number, first = 0): Int16Array<ArrayBuffer> {
  const samples = new Int16Array(seconds * rate);
  for (let second = 0; second < seconds; second++) {
    const turn = (2 * Math.PI * toneFrequency(first + second)) / rate;
    for (let at = 0; at < SOUNDS_S * rate; at++) {
      // It swells and fades, or each would begin with a click of all tones.
      const swell = Math.sin((Math.PI * at) / (SOUNDS_S * rate)) ** 0.5;
      samples[second * rate + at] = LOUD * swell * Math.sin(turn * at);
    }
  }
  return samples;
}

const WINDOW_S = 0.05;
const IS_SOUND = 300;
/** A tone that was heard for less is what another request has the rest of. */
const LEAST_WINDOWS = 5;

/** What was heard, with the seconds at which each tone began and ended. */
export function hearTones(samples: Int16Array, rate: number): { text: string; start: number; end: number }[] {
  const size = Math.round(rate * WINDOW_S);
  const heard: { tone: number; start: number; windows: number }[] = [];
  for (let from = 0; from + size <= samples.length; from += size) {
    const tone = toneIn(samples.subarray(from, from + size), rate);
    const last = heard.at(-1);
    const isSame = last?.tone === tone && from - (last.start + last.windows * size) <= size * 2;
    if (tone !== null && isSame) last.windows += 1;
    else if (tone !== null) heard.push({ tone, start: from, windows: 1 });
  }
  return heard
    .filter(({ windows }) => windows >= LEAST_WINDOWS)
    .map(({ tone, start, windows }) => ({
      text: toneName(tone),
      start: start / rate,
      end: (start + windows * size) / rate,
    }));
}

function toneIn(samples: Int16Array, rate: number): number | null {
  const loudness = Math.sqrt(samples.reduce((sum, sample) => sum + sample ** 2, 0) / samples.length);
  if (loudness < IS_SOUND) return null;
  const powers = Array.from({ length: MOST_TONES }, (_, tone) => powerOf(samples, toneFrequency(tone), rate));
  return powers.indexOf(Math.max(...powers));
}

/** How much of a frequency there is (Goertzel). */
function powerOf(samples: Int16Array, frequency: number, rate: number): number {
  const factor = 2 * Math.cos((2 * Math.PI * frequency) / rate);
  let [one, two] = [0, 0];
  for (const sample of samples) [one, two] = [sample + factor * one - two, one];
  return one ** 2 + two ** 2 - factor * one * two;
}
