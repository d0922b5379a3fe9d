/** The puzzles of Target Number: each needs all of its four numbers. */
import { below, oneOf, type Random } from '../public/chance.ts';

export type TargetPuzzle = { numbers: number[]; target: number; solution: string };

const LARGEST_NUMBER = 10;
const LEAST_TARGET = 10;
const LARGEST_TARGET = 60;

/** How tightly a sum holds together: a number, a product, a sum. */
type Tie = 2 | 1 | 0;
type Sum = { value: number; text: string; tie: Tie };

export function makeTargetPuzzle(random?: Random): TargetPuzzle {
  for (;;) {
    const numbers = Array.from({ length: 4 }, () => 1 + below(LARGEST_NUMBER, random));
    const targets = targetsOf(numbers);
    if (targets.size === 0) continue;
    const [target, solution] = oneOf([...targets], random);
    return { numbers, target, solution };
  }
}

/** What the numbers make together, and three of them do not, with a way to get there without fractions. */
export function targetsOf(numbers: readonly number[]): Map<number, string> {
  const tooEasy = new Set(
    numbers.flatMap((_, left) =>
      [...reached(numbers.toSpliced(left, 1).map(asSum), true)].map(({ value }) => value),
    ),
  );
  const targets = new Map<number, string>();
  for (const { value, text } of reached(numbers.map(asSum), false)) {
    const isGood = value >= LEAST_TARGET && value <= LARGEST_TARGET && !tooEasy.has(value);
    if (isGood && !targets.has(value)) targets.set(value, text);
  }
  return targets;
}

const asSum = (value: number): Sum => ({ value, text: String(value), tie: 2 });

/** Everything that sums of all parts come to; with `onTheWay` also what some of them do. */
function* reached(parts: readonly Sum[], onTheWay: boolean): Generator<Sum> {
  if (onTheWay || parts.length === 1) yield* parts;
  for (const [place, a] of parts.entries()) {
    for (const [other, b] of parts.entries()) {
      if (place === other) continue;
      const rest = parts.filter((_, index) => index !== place && index !== other);
      for (const joined of joinedWays(a, b, place < other)) yield* reached([joined, ...rest], onTheWay);
    }
  }
}

/** `isFirst`: sums and products are the same the other way round, so those are made once. */
function joinedWays(a: Sum, b: Sum, isFirst: boolean): Sum[] {
  const ways: Sum[] = [];
  if (isFirst) {
    ways.push({ value: a.value + b.value, text: `${a.text} + ${b.text}`, tie: 0 });
    ways.push({ value: a.value * b.value, text: `${within(a, 1)} x ${within(b, 1)}`, tie: 1 });
  }
  if (a.value >= b.value)
    ways.push({ value: a.value - b.value, text: `${a.text} - ${within(b, 1)}`, tie: 0 });
  if (b.value > 0 && a.value % b.value === 0) {
    ways.push({ value: a.value / b.value, text: `${within(a, 1)} / ${within(b, 2)}`, tie: 1 });
  }
  return ways;
}

/** In brackets where it would fall apart. */
const within = ({ text, tie }: Sum, needed: Tie) => (tie < needed ? `(${text})` : text);
