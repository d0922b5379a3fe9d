/** The five emoji that are offered first. */

import { plainEmoji } from '#shared/vocabulary/chat.ts';
import { keepOnDevice, readFromDevice } from '#web/foundation/device/device-storage.ts';
import { keptRecord } from '#web/foundation/device/kept-json.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { usualReactionsQuery } from './queries.ts';

const USED_KEY = 'varno.reactions.used';
export const defaultQuickReactions = ['👍', '\u2764\uFE0F', '😂', '🔥', '🙏'];

/** How often the person reacted with each emoji on this device. It may hold anything. */
const countsOfUse = (): Record<string, number> =>
  Object.fromEntries(
    Object.entries(keptRecord(readFromDevice(USED_KEY))).filter(
      (entry): entry is [string, number] => typeof entry[1] === 'number',
    ),
  );

export function countReactionUse(emoji: string): void {
  const counts = countsOfUse();
  keepOnDevice(USED_KEY, JSON.stringify({ ...counts, [emoji]: (counts[emoji] ?? 0) + 1 }));
}

/** The team's usual ones, then those that the person takes often, then what most people want. */
export function quickReactions(): string[] {
  const usual = appQueryCache.getQueryData(usualReactionsQuery.queryKey)?.reactions ?? [];
  const frequent = Object.entries(countsOfUse())
    .filter(([, count]) => count >= 2)
    .toSorted(([, a], [, b]) => b - a)
    .map(([emoji]) => emoji);
  const each = new Map<string, string>();
  for (const emoji of [...usual, ...frequent, ...defaultQuickReactions]) {
    if (!each.has(plainEmoji(emoji))) each.set(plainEmoji(emoji), emoji);
  }
  return [...each.values()].slice(0, 5);
}
