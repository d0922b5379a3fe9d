import { wordSearch } from '#server/domains/qimo/public/word-search.ts';

/** Between 0 and 1: how much of what is asked a saved reply has to say. */
export const LEAST_FIT = 0.4;
const MOST_SENTENCES = 40;

export const sentencesOf = (text: string): string[] =>
  text
    .split(/(?<=[.!?。？！])\s+|\n+/)
    .map((sentence) => sentence.trim())
    .filter(Boolean);

/** Saved replies by how well they answer one of the sentences, the best first. */
export function fittingReplies<Reply extends { name: string; text: string }>(
  saved: readonly Reply[],
  sentences: readonly string[],
): { reply: Reply; fit: number }[] {
  if (saved.length === 0) return [];
  const search = wordSearch(saved, ({ name, text }) => [
    [name, 2],
    [text, 1],
  ]);
  const fits = new Map<Reply, number>();
  for (const sentence of sentences.slice(0, MOST_SENTENCES)) {
    for (const { entry, fit } of search(sentence)) fits.set(entry, Math.max(fit, fits.get(entry) ?? 0));
  }
  return [...fits].map(([reply, fit]) => ({ reply, fit })).toSorted((one, other) => other.fit - one.fit);
}
