/**
 * Makes the puzzles of a day. Each has one answer that can be defended: it is taken only when no other rule that people see
 * in such numbers leads to another answer.
 */
import { below, oneOf, type Random, shuffled } from '#server/domains/group-games/public/chance.ts';
import type { WarmupAnswer, WarmupPuzzle } from '#shared/records/recess.ts';

type MadePuzzle = { puzzle: WarmupPuzzle; right: WarmupAnswer };

/** In the second half there is more to remember. */
export const makeWarmup = (random: Random): MadePuzzle[] =>
  [5, 6].flatMap((squares) => [next(random), bigger(random), odd(random), grid(random, squares)]);

const between = (least: number, most: number, random: Random) => least + below(most - least + 1, random);

/** Makes one after the other until one will do. */
function firstGood<Made>(make: () => Made | null): Made {
  for (;;) {
    const made = make();
    if (made !== null) return made;
  }
}

// Which number comes next?

const SHOWN = 5;
type Sequence = readonly number[];

const differences = (numbers: Sequence) =>
  numbers.slice(1).map((number, place) => number - (numbers[place] ?? 0));
const isEven = (numbers: Sequence) => numbers.every((number) => number === numbers[0]);
const last = (numbers: Sequence) => numbers.at(-1) ?? 0;

/** How a sequence goes on. Null where it does not follow that rule. */
const followers: readonly ((numbers: Sequence) => number | null)[] = [
  // By the same step, or by steps that grow evenly.
  (numbers) => {
    const steps = differences(numbers);
    const growth = differences(steps);
    return isEven(growth) ? last(numbers) + last(steps) + last(growth) : null;
  },
  // Times the same number.
  (numbers) => {
    const factor = (numbers[1] ?? 0) / (numbers[0] ?? 1);
    const isTimes = numbers.every(
      (number, place) => place === 0 || number === factor * (numbers[place - 1] ?? 0),
    );
    return isTimes ? last(numbers) * factor : null;
  },
  // The two before, together.
  (numbers) => {
    const isSum = numbers.every(
      (number, place) => place < 2 || number === (numbers[place - 1] ?? 0) + (numbers[place - 2] ?? 0),
    );
    return isSum ? last(numbers) + (numbers.at(-2) ?? 0) : null;
  },
  // Two steps that take turns.
  (numbers) => {
    const steps = differences(numbers);
    const takesTurns = steps.every((step, place) => place < 2 || step === steps[place - 2]);
    return takesTurns ? last(numbers) + (steps.at(-2) ?? 0) : null;
  },
];

/** All numbers that can come next. */
export const waysOn = (numbers: Sequence): Set<number> =>
  new Set(followers.map((follow) => follow(numbers)).filter((number) => number !== null));

const sequences: readonly ((random: Random) => number[])[] = [
  (random) => goingOn(between(2, 30, random), () => between(3, 12, random), 0),
  (random) => goingOn(between(1, 20, random), () => between(1, 6, random), between(1, 4, random)),
  (random) => {
    const factor = between(2, 3, random);
    // After 1, 2, 4, 8 and 16 some would say 31.
    const first = between(2, 6, random);
    return Array.from({ length: SHOWN }, (_, place) => first * factor ** place);
  },
  (random) => {
    const numbers = [between(1, 6, random), between(2, 9, random)];
    while (numbers.length < SHOWN) numbers.push(last(numbers) + (numbers.at(-2) ?? 0));
    return numbers;
  },
  (random) => {
    const steps = [between(2, 12, random), -between(1, 5, random)];
    const numbers = [between(5, 30, random)];
    while (numbers.length < SHOWN) numbers.push(last(numbers) + (steps[(numbers.length - 1) % 2] ?? 0));
    return numbers;
  },
];

function goingOn(first: number, firstStep: () => number, growth: number): number[] {
  const step = firstStep();
  return Array.from(
    { length: SHOWN },
    (_, place) => first + place * step + (growth * place * (place - 1)) / 2,
  );
}

const next = (random: Random): MadePuzzle =>
  firstGood(() => {
    const seq = oneOf(sequences, random)(random);
    const [right, ...others] = waysOn(seq);
    if (right === undefined || others.length > 0 || isEven(seq) || Math.min(right, ...seq) < 1) return null;
    const near = [-10, -4, -3, -2, -1, 1, 2, 3, 4, 10].map((step) => right + step);
    const wrong = shuffled(near, random).filter((number) => number > 0 && number !== last(seq));
    const options = [right, ...wrong.slice(0, 3)].toSorted((a, b) => a - b);
    return { puzzle: { type: 'next', seq, options }, right };
  });

// Which one is bigger?

/** As a fraction, so that nothing is rounded. */
type Side = { text: string; top: number; bottom: number };

const sides: readonly ((random: Random) => Side)[] = [
  (random) => {
    const [a, b] = [between(6, 15, random), between(6, 19, random)];
    return { text: `${a} × ${b}`, top: a * b, bottom: 1 };
  },
  (random) => {
    const [a, b] = [between(24, 89, random), between(24, 89, random)];
    return { text: `${a} + ${b}`, top: a + b, bottom: 1 };
  },
  (random) => {
    const bottom = between(3, 12, random);
    const top = between(1, bottom - 1, random);
    return { text: `${top}/${bottom}`, top, bottom };
  },
];

/** Closer ones are no fun, and of others everybody knows at once. */
const CLOSEST = 0.02;
const FARTHEST = 0.15;

const bigger = (random: Random): MadePuzzle =>
  firstGood(() => {
    const make = oneOf(sides, random);
    const [a, b] = [make(random), make(random)];
    const ratio = (a.top * b.bottom) / (b.top * a.bottom);
    const distance = Math.abs(1 - ratio);
    // With the same part above or below one need not think.
    const isPlain = a.bottom > 1 && (a.bottom === b.bottom || a.top === b.top);
    if (distance < CLOSEST || distance > FARTHEST || isPlain) return null;
    return { puzzle: { type: 'bigger', a: a.text, b: b.text }, right: ratio > 1 ? 'a' : 'b' };
  });

// Which one does not belong?

const ITEMS = 5;
const isSquare = (number: number) => Number.isInteger(Math.sqrt(number));
const isPrime = (number: number) => {
  for (let factor = 2; factor * factor <= number; factor++) if (number % factor === 0) return false;
  return number > 1;
};

/** What numbers of two digits can have in common. */
const traits: readonly ((number: number) => unknown)[] = [
  ...[2, 3, 4, 5, 6, 7, 8, 9, 11].map((factor) => (number: number) => number % factor === 0),
  isSquare,
  isPrime,
  (number) => number % 10,
  (number) => Math.floor(number / 10),
  (number) => Math.floor(number / 10) + (number % 10),
  (number) => Math.floor(number / 10) < number % 10,
];

/** The places of all numbers that lack what the others have in common, or have what they lack. */
export function oddOnes(numbers: readonly number[]): Set<number> {
  const odd = new Set<number>();
  for (const trait of traits) {
    for (const place of numbers.keys()) {
      const others = new Set(numbers.toSpliced(place, 1).map(trait));
      if (others.size === 1 && !others.has(trait(numbers[place] ?? 0))) odd.add(place);
    }
  }
  return odd;
}

/** What the others are: multiples of one number, or squares. */
const kinds: readonly ((number: number) => boolean)[] = [
  ...[3, 4, 5, 6, 7, 8, 9].map((factor) => (number: number) => number % factor === 0),
  isSquare,
];
const TWO_DIGITS = Array.from({ length: 90 }, (_, place) => place + 10);

const odd = (random: Random): MadePuzzle =>
  firstGood(() => {
    const isOfKind = oneOf(kinds, random);
    const alike = shuffled(TWO_DIGITS.filter(isOfKind), random).slice(0, ITEMS - 1);
    const stranger = oneOf(
      TWO_DIGITS.filter((number) => !isOfKind(number)),
      random,
    );
    const items = shuffled([...alike, stranger], random);
    const [right, ...others] = oddOnes(items);
    if (right === undefined || others.length > 0) return null;
    return { puzzle: { type: 'odd', items }, right };
  });

// Remember these squares.

const SHOW_EACH_MS = 450;

function grid(random: Random, squares: number): MadePuzzle {
  const all = Array.from({ length: 16 }, (_, cell) => cell);
  const cells = shuffled(all, random)
    .slice(0, squares)
    .toSorted((a, b) => a - b);
  return { puzzle: { type: 'grid', cells, showMs: squares * SHOW_EACH_MS }, right: cells };
}
