/** Ladders of words of four letters: each differs from the one before by one of them. */
import { below, oneOf, type Random } from './chance.ts';
import { commonWords, isWord, wordsOfLength } from './word-list.ts';

export type Ladder = { from: string; to: string; par: number };

const LETTERS = 4;
const PARS = [4, 5];

/** Why the word cannot follow the last one. Nothing where it can. */
export function whyNotNext(last: string, word: string): string | undefined {
  const changed = Array.from(word).filter((letter, place) => letter !== last[place]);
  if (changed.length !== 1) return `Change one letter of “${last}”.`;
  return isWord(word) ? undefined : `“${word}” is not in the word list.`;
}

/** Both ends are common words. One arrives in `par` steps by common words alone, and not sooner by any others. */
export function makeLadder(random?: Random): Ladder {
  common ??= neighboursIn(commonWords().filter((word) => word.length === LETTERS));
  all ??= neighboursIn(wordsOfLength(LETTERS));
  for (;;) {
    const from = oneOf(common.words, random);
    const par = PARS[below(PARS.length, random)] ?? LETTERS;
    const sooner = stepsFrom(from, par, all);
    const ends = [...stepsFrom(from, par, common)].filter(
      ([word, steps]) => steps === par && sooner.get(word) === par,
    );
    if (ends.length > 0) return { from, to: oneOf(ends, random)[0], par };
  }
}

/** `alike`: by the gaps that they share, see `gapsOf`. */
type Neighbours = { words: readonly string[]; alike: ReadonlyMap<string, readonly string[]> };
let common: Neighbours | undefined;
let all: Neighbours | undefined;

function neighboursIn(words: readonly string[]): Neighbours {
  const alike = new Map<string, string[]>();
  for (const word of words) {
    for (const gap of gapsOf(word)) {
      const others = alike.get(gap);
      if (others) others.push(word);
      else alike.set(gap, [word]);
    }
  }
  return { words, alike };
}

/** The word with each of its letters left out in turn: words that share a gap differ by one letter. */
const gapsOf = ([a, b, c, d]: string): string[] => [
  `-${b}${c}${d}`,
  `${a}-${c}${d}`,
  `${a}${b}-${d}`,
  `${a}${b}${c}-`,
];

/** All words that are so many steps away at most, each with its shortest way. */
function stepsFrom(from: string, most: number, { alike }: Neighbours): Map<string, number> {
  const steps = new Map([[from, 0]]);
  // What is added meanwhile has its turn later.
  for (const [word, count] of steps) {
    if (count === most) break;
    for (const gap of gapsOf(word)) {
      for (const next of alike.get(gap) ?? []) if (!steps.has(next)) steps.set(next, count + 1);
    }
  }
  return steps;
}
