/** What is left to translate, with all that a translator has to know of each text. */
import { dirname } from 'node:path';
import { shownText, type WordTable } from '#shared/words.ts';
import type { Place } from './places.ts';

const HEAD = `# Send back lines of a number, a tab and the translation, nothing else: npm run words -- take LANGUAGE FILE
# After the English stands what people take the text for; "+" parts several places.
#   {x} = “…”    what fills a placeholder; the sentence has to fit each of them
#   [this] …     the line that the screen puts together, in this order
#   one: “…”     shown instead for exactly one; the text itself then serves 0, 2 and all other counts
#   Label = …    how a label that the text names reads in this language
#   was: “…”     the translation of an earlier wording
# ␣ is a space at the edge, \\n a line break. What follows a bar tells two meanings apart and is not translated.
`;

type Work = {
  /** The texts to list, in any order. */
  keys: readonly string[];
  places: ReadonlyMap<string, readonly Place[]>;
  /** What is translated so far. */
  texts: WordTable;
  /** All texts of the source. */
  known: ReadonlySet<string>;
  numberOf: (key: string) => number;
  /** For one more look at finished translations. */
  withTexts: boolean;
};

/** Labels first, then the sentences that name them, each screen by screen. */
export function workList({ keys, places, texts, known, numberOf, withTexts }: Work): string {
  const former = Object.keys(texts).filter((key) => !known.has(key));
  const screens = Map.groupBy(
    keys,
    (key) => `${isLabel(key) ? 'labels' : 'sentences'} · ${screenOf(key, places)}`,
  );
  const lists = [...screens].toSorted(([a], [b]) => (a < b ? -1 : 1));
  const row = (key: string) => {
    const notes = [
      ...(withTexts && texts[key] ? [`“${edged(texts[key])}”`] : []),
      ...notesOn(places.get(key) ?? []),
      ...(isLabel(key) ? [] : labelsNamed(shownText(key), texts)),
      ...formerWording(key, former, texts),
    ];
    return `${numberOf(key)}\t${edged(key)}\t${notes.join('; ')}`;
  };
  return `${HEAD}${lists.map(([screen, own]) => `\n# ${screen}\n${withPairs(own, places).map(row).join('\n')}\n`).join('')}`;
}

export const edged = (text: string): string =>
  text.replaceAll('\n', '\\n').replace(/^ /, '␣').replace(/ $/, '␣');

export const plain = (text: string): string => text.replaceAll('\\n', '\n').replaceAll('␣', ' ');

/** What people press, choose or take for a name: sentences speak of it. */
const isLabel = (key: string): boolean =>
  !/^[\s,.:)”]|[.:?!…“\s]$|\{|,/.test(shownText(key)) && key.split(' ').length <= 4;

const screenOf = (key: string, places: Work['places']): string =>
  dirname(places.get(key)?.[0]?.file ?? '').replace(/^web\/|^packages\/varno-shared\/src\//, '');

/** The text for one right before that for many. */
function withPairs(keys: readonly string[], places: Work['places']): string[] {
  const one = (key: string) => places.get(key)?.find(({ forOne }) => forOne)?.forOne ?? '';
  const ones = new Set(keys.map(one));
  return keys.flatMap((key) => {
    if (ones.has(key) && keys.some((other) => one(other) === key && other !== key)) return [];
    return keys.includes(one(key)) ? [one(key), key] : [key];
  });
}

function notesOn(places: readonly Place[]): string[] {
  const all = <Value>(give: (place: Place) => Value[]) => [...new Set(places.flatMap(give))];
  const roles = all(({ role }) => [role]).filter((role) => role && role !== 'text');
  const lines = all(({ line }) => [line]).filter((line) => line && !isBareChoice(line));
  return [
    ...(roles.length > 0 ? [roles.slice(0, 4).join(' + ')] : []),
    ...all(({ values }) => values).slice(0, 6),
    ...lines.slice(0, 2).map((line) => (line.length > 220 ? `${line.slice(0, 220)}…` : line)),
    ...all(({ forOne }) => (forOne ? [`one: “${forOne}”`] : [])).slice(0, 1),
  ];
}

/** "[Saving…]/[Save]": one text or the other, never both in a line. */
const isBareChoice = (line: string): boolean => /^\[[^\]]*\](\/\[[^\]]*\])*$/.test(line);

/** The translations of buttons, pages and lists that a sentence speaks of. */
function labelsNamed(text: string, texts: WordTable): string[] {
  const words = [...text.matchAll(/[\p{L}\p{N}’'-]+/gu)];
  const named: string[] = [];
  for (let start = 0; start < words.length; start++) {
    const first = words[start];
    if (!first || !/^\p{Lu}/u.test(first[0])) continue;
    const startsSentence = /(^|[.:?!…] )$/.test(text.slice(0, first.index));
    for (let end = Math.min(start + 5, words.length - 1); end >= start; end--) {
      const last = words[end];
      if (!last || (startsSentence && end === start)) continue;
      const label = text.slice(first.index, last.index + last[0].length);
      const own = Object.hasOwn(texts, label) ? texts[label] : undefined;
      if (!own || own === label || !isLabel(label)) continue;
      named.push(`${label} = ${own}`);
      start = end;
      break;
    }
  }
  return [...new Set(named)];
}

/** The translation of a text that was there before and is nearly the same. */
function formerWording(key: string, former: readonly string[], texts: WordTable): string[] {
  const own = wordsOf(key);
  if (own.size < 3) return [];
  const near = former.find((other) => {
    const theirs = wordsOf(other);
    return own.intersection(theirs).size * 10 >= Math.max(own.size, theirs.size) * 7;
  });
  return near ? [`was: “${edged(texts[near] ?? '')}” for “${edged(near)}”`] : [];
}

const wordsOf = (text: string): Set<string> => new Set(text.toLowerCase().match(/[\p{L}\p{N}]+/gu));
