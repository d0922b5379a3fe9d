/** What the figure can wear. */
import { type Word, wordKey } from '#shared/words.ts';

/**
 * The lists are the source of the types below and of the check on kept outfits: a name taken out
 * of them turns into none for whoever still wears it. Their order is also the order in the
 * wardrobe.
 */
export const figureHats = [
  'none',
  'santa',
  'beanie',
  'hearts',
  'bunny',
  'flowers',
  'grad',
  'sunhat',
  'hardhat',
  'pumpkin',
  'party',
  'crown',
] as const;
export const figureGlasses = ['none', 'sun', 'round', 'heart', 'star'] as const;
export const figureExtras = ['none', 'bowtie', 'scarf', 'headset', 'badge'] as const;

export type Hat = (typeof figureHats)[number];
export type Glasses = (typeof figureGlasses)[number];
export type Extra = (typeof figureExtras)[number];
export type Outfit = { hat: Hat; glasses: Glasses; extra: Extra };

/**
 * The base that others are spread over, so it must name every piece.
 */
export const plainOutfit: Outfit = { hat: 'none', glasses: 'none', extra: 'none' };

/** Nobody has earned them yet. */
export const lockedHats: readonly Hat[] = ['crown'];

/**
 * As a record over all hats, it does not compile until a new hat has a label too.
 */
export const hatLabels: Record<Hat, Word> = {
  none: wordKey('No hat'),
  santa: wordKey('Santa hat'),
  beanie: wordKey('Beanie'),
  hearts: wordKey('Hearts'),
  bunny: wordKey('Bunny ears'),
  flowers: wordKey('Flowers'),
  grad: wordKey('Grad cap'),
  sunhat: wordKey('Sun hat'),
  hardhat: wordKey('Hard hat'),
  pumpkin: wordKey('Pumpkin'),
  party: wordKey('Party hat'),
  crown: wordKey('Crown'),
};
export const glassesLabels: Record<Glasses, Word> = {
  none: wordKey('No glasses'),
  sun: wordKey('Sunglasses'),
  round: wordKey('Round specs'),
  heart: wordKey('Heart glasses'),
  star: wordKey('Star glasses'),
};
export const extraLabels: Record<Extra, Word> = {
  none: wordKey('Nothing'),
  bowtie: wordKey('Bow tie'),
  scarf: wordKey('Scarf'),
  headset: wordKey('Headset'),
  badge: wordKey('Badge'),
};

/** January comes first. */
const OF_THE_MONTH: readonly Partial<Outfit>[] = [
  { hat: 'beanie', extra: 'scarf' },
  { hat: 'hearts', glasses: 'heart' },
  { hat: 'bunny' },
  { glasses: 'round', extra: 'bowtie' },
  { hat: 'flowers' },
  { hat: 'grad' },
  { hat: 'sunhat', glasses: 'sun' },
  { glasses: 'sun' },
  { hat: 'hardhat' },
  { hat: 'pumpkin' },
  { glasses: 'round', extra: 'scarf' },
  { hat: 'santa', extra: 'scarf' },
];
const NEW_YEAR: Partial<Outfit> = { hat: 'party', glasses: 'star' };
/** By month and day. */
const OF_THE_DAY: Readonly<Record<string, Partial<Outfit>>> = {
  '12-31': NEW_YEAR,
  '1-1': NEW_YEAR,
  '2-14': { hat: 'hearts', glasses: 'heart', extra: 'bowtie' },
  '10-31': { hat: 'pumpkin', glasses: 'star' },
};

/**
 * Goes by the local date of the device. A special day replaces its month and is not mixed with it:
 * 31 December gives the party hat and star glasses, without the scarf of December. Pieces that
 * neither names stay none.
 */
export function seasonOutfit(date: Date): Outfit {
  // Months count from 0 and the keys from 1, without leading zeros: 14 February has month 1 and
  // becomes 2-14.
  const ofTheDay = OF_THE_DAY[`${date.getMonth() + 1}-${date.getDate()}`];
  return { ...plainOutfit, ...(ofTheDay ?? OF_THE_MONTH[date.getMonth()]) };
}

const freeHats = figureHats.filter((hat) => !lockedHats.includes(hat));
/**
 * A limit, as a random source that repeats itself would otherwise never let the loop end.
 */
const TRIES = 8;

/** Another one than the figure wears now. */
export function surpriseOutfit(current: Outfit, random = Math.random): Outfit {
  // Expects random to stay below 1, and a list that is not empty. With 11 free hats, 0.999 gives
  // index 10, the party hat.
  const oneOf = <Piece>(pieces: readonly Piece[]) => pieces[Math.floor(random() * pieces.length)] as Piece;
  for (let tried = 0; tried < TRIES; tried++) {
    const drawn = { hat: oneOf(freeHats), glasses: oneOf(figureGlasses), extra: oneOf(figureExtras) };
    // One piece that differs is enough.
    const isNew =
      drawn.hat !== current.hat || drawn.glasses !== current.glasses || drawn.extra !== current.extra;
    if (isNew) return drawn;
  }
  // Changes just the hat, to the next free one, and so still differs. After party, the last, it
  // wraps round to none. A hat that is not free has index -1 and also leads to none.
  return { ...current, hat: freeHats[(freeHats.indexOf(current.hat) + 1) % freeHats.length] ?? 'none' };
}
