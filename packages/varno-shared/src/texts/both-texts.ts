const inLines = (...texts: string[]): string => texts.filter((text) => text.trim() !== '').join('\n');

/**
 * Two people wrote in the same place, or one on two devices, and no words may go. `before` is what the second one saw when they began,
 * `theirs` what is there now, `own` what they wrote. What both left alone stands there once; where both changed the same
 * words, `own` comes below.
 */
export function bothTexts(before: string, theirs: string, own: string): string {
  if (own === before || own === theirs) return theirs;
  if (theirs === before) return own;
  const [words, now, mine] = [before, theirs, own].map(wordsOf) as [string[], string[], string[]];
  const change = changeOf(words, mine);
  // What was added beside a repeated space or word may have been added before or behind it.
  const both =
    withBoth(words, changeOf(words, now), change) ?? withBoth(words, lastChangeOf(words, now), change);
  if (both === undefined) return inLines(theirs, own);
  return own.trim() === '' ? both.trim() : both;
}

/** With the space between them. */
const wordsOf = (text: string): string[] => text.split(/(\s+)/).filter((word) => word !== '');

/** The words of an earlier text from `from` to `to` became these. */
type Change = { from: number; to: number; words: readonly string[] };

function withBoth(before: readonly string[], theirs: Change, own: Change): string | undefined {
  const isFirst = own.from < theirs.from || (own.from === theirs.from && own.to < theirs.to);
  const [first, second] = isFirst ? [own, theirs] : [theirs, own];
  const [left, right] = [first.words.join(''), second.words.join('')];
  // Two words that were added at the same place would become one.
  const isTorn = first.from === second.to && !/\s$/.test(left) && !/^\s/.test(right);
  if (first.to > second.from || isTorn) return undefined;
  const part = (from: number, to?: number) => before.slice(from, to).join('');
  return part(0, first.from) + left + part(first.to, second.from) + right + part(second.to);
}

function changeOf(before: readonly string[], now: readonly string[]): Change {
  const from = sameAtStart(before, now);
  const rest = sameAtStart(before.slice(from).toReversed(), now.slice(from).toReversed());
  return { from, to: before.length - rest, words: now.slice(from, now.length - rest) };
}

function lastChangeOf(before: readonly string[], now: readonly string[]): Change {
  const { from, to, words } = changeOf(before.toReversed(), now.toReversed());
  return { from: before.length - to, to: before.length - from, words: words.toReversed() };
}

function sameAtStart(some: readonly string[], others: readonly string[]): number {
  const end = some.findIndex((word, place) => word !== others[place]);
  return end < 0 ? some.length : end;
}
