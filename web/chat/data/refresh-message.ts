import type { ChatMessage } from '#shared/records/chat.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { takeMessage } from './loaded-messages.ts';
import { readMessage, threadQuery } from './queries.ts';

/** After a change that no live event tells of, since it concerns this person alone. */
export function refreshMessage({ id, parentId }: ChatMessage): void {
  readMessage(id).then(takeMessage, () => {
    // The next reading of the conversation brings it.
  });
  void appQueryCache.invalidateQueries(threadQuery(parentId ?? id));
}
