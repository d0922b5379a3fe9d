/** How one breathes here: paces, lengths and scenes, and what is said meanwhile. */
import { type Word, wordKey } from '#shared/words.ts';

export const recessBreatheBlurb = wordKey(
  'A few slow breaths with a gentle count. It slows you down and helps you relax.',
);

export const breathingCues = { in: wordKey('Breathe in'), out: wordKey('Breathe out') };
type Cue = keyof typeof breathingCues;

/** `steps`: of one breath, with their seconds. */
export const breathingPaces = {
  even: {
    label: wordKey('Even'),
    sub: wordKey('in 5, out 5'),
    steps: [
      { cue: 'in', seconds: 5 },
      { cue: 'out', seconds: 5 },
    ],
  },
  calm: {
    label: wordKey('Calm'),
    sub: wordKey('in 4, out 6'),
    steps: [
      { cue: 'in', seconds: 4 },
      { cue: 'out', seconds: 6 },
    ],
  },
} as const satisfies Record<
  string,
  { label: Word; sub: Word; steps: readonly { cue: Cue; seconds: number }[] }
>;
export type BreathingPace = keyof typeof breathingPaces;

/** In minutes. */
export const breathingLengths = [2, 5, 10] as const;
export type BreathingLength = (typeof breathingLengths)[number];

export const breathingScenes = {
  leaves: wordKey('Leaves'),
  ocean: wordKey('Ocean'),
  rain: wordKey('Rain'),
  night: wordKey('Night'),
  stream: wordKey('Forest stream'),
  snow: wordKey('Snowfall'),
  campfire: wordKey('Campfire'),
  dusk: wordKey('Desert dusk'),
};
export type BreathingScene = keyof typeof breathingScenes;

/** One for each breath. Whoever breathes on has heard them all, and is left in peace. */
export const breathingTips: readonly Word[] = [
  wordKey('Sit back and let the chair hold you. Feet flat on the floor.'),
  wordKey('One hand on your chest, one just below your ribs.'),
  wordKey('Let your shoulders drop. Soften your jaw.'),
  wordKey('In through your nose. Let your belly rise, not your chest.'),
  wordKey('Out slowly through your mouth, lips slightly pursed.'),
  wordKey('As deep as is comfortable. Never forced.'),
  wordKey('If your mind wanders, come back to the count.'),
];

const breathingQuotes: readonly Word[] = [
  // Ars amatoria, book 2, line 351
  wordKey('“Take rest; a field that has rested gives a bountiful crop.” Ovid'),
  // De tranquillitate animi, 17, 5
  wordKey('“The mind must be given relaxation; it will arise better and keener after resting.” Seneca'),
  // Tao Te Ching, chapter 15
  wordKey('“Let muddy water be still, and it will gradually become clear.” Laozi'),
  // The Use of Life, chapter 4
  wordKey('“Rest is not idleness.” John Lubbock'),
];

/** It lasts as long as the page is loaded: whoever breathes twice a day reads another one. */
let quoteTurn = 0;

export function nextQuote(): Word | undefined {
  const quote = breathingQuotes[quoteTurn % breathingQuotes.length];
  quoteTurn += 1;
  return quote;
}

type Breath = {
  cue: Cue;
  /** How long one breathes in, or out. */
  seconds: number;
  /** From 1. */
  count: number;
  tip: Word | undefined;
};

/** What one does so many whole seconds after the beginning. All that is shown follows from this one number. */
export function breathAt(pace: BreathingPace, second: number): Breath {
  const [first, then] = breathingPaces[pace].steps;
  const whole = first.seconds + then.seconds;
  const within = second % whole;
  const tip = breathingTips[Math.floor(second / whole)];
  return within < first.seconds
    ? { ...first, count: within + 1, tip }
    : { ...then, count: within - first.seconds + 1, tip };
}
