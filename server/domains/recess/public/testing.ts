/** For tests: how one climbs a ladder. */
import { whyNotNext } from '#server/domains/group-games/public/word-ladder.ts';
import { wordsOfLength } from '#server/domains/group-games/public/word-list.ts';

/** The shortest way, without the word that it begins with. */
export function wayUp({ from, to }: { from: string; to: string }): string[] {
  const words = wordsOfLength(4);
  const ways = new Map([[from, [] as string[]]]);
  for (const [last, way] of ways) {
    if (last === to) return way;
    for (const word of words) {
      if (!ways.has(word) && !whyNotNext(last, word)) ways.set(word, [...way, word]);
    }
  }
  throw new Error(`Nothing leads from ${from} to ${to}.`);
}
