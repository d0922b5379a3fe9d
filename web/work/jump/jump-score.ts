/** Letters with and without capitals and accents are the same. */
export const foldLabel = (label: string): string =>
  label
    .toLowerCase()
    .normalize('NFKD')
    .replace(/[\u0300-\u036F]/g, '');

/** How well a label answers what was typed: 0 does not at all. */
export const jumpScore = (label: string, typed: string): number =>
  scoreFolded(foldLabel(label), foldTyped(typed));

/** A channel is found with and without its sign. */
const foldTyped = (typed: string): string => foldLabel(typed).replace(/^#/, '');

/** The same for texts that are folded already: lists fold their labels once, not at every letter. */
function scoreFolded(label: string, typed: string): number {
  if (typed === '') return 1;
  const at = label.indexOf(typed);
  if (at === 0) return 100 - label.length / 100;
  if (at > 0) return (/[\s#-]/.test(label.charAt(at - 1)) ? 80 : 60) - at / 100;
  let from = 0;
  for (const letter of typed) {
    from = label.indexOf(letter, from) + letter.length;
    if (from < letter.length) return 0;
  }
  return 20 - label.length / 100;
}

/** Those that answer it best, in their order where several do it equally well. */
export function bestOf<Item extends { folded: string }>(
  items: readonly Item[],
  typed: string,
  most: number,
): Item[] {
  const folded = foldTyped(typed);
  const scored = items.flatMap((item) => {
    const score = scoreFolded(item.folded, folded);
    return score > 0 ? [{ item, score }] : [];
  });
  return scored
    .toSorted((one, other) => other.score - one.score)
    .slice(0, most)
    .map(({ item }) => item);
}
