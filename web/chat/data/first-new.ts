import type { ChatMessage } from '#shared/records/chat.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { changeStretch } from './loaded-messages.ts';
import { messagesQuery, readPage } from './queries.ts';
import { joined, type PagePlace, readBackTo } from './stretch.ts';

/** So many messages are loaded for somebody who reads them one after the other. After a year away they begin beside the end. */
const MOST_MISSED = 1000;

/**
 * The first message after `readSeq` by somebody else. `isLoaded`: the newest messages reach back to it by now, so one can read on
 * to the end.
 */
export async function findFirstNew(
  conversationId: string,
  readSeq: number,
  readerId: string | undefined,
): Promise<{ message: ChatMessage; isLoaded: boolean } | undefined> {
  const read = (place: PagePlace) => readPage(conversationId, place);
  const { messages } = await read({ after: readSeq });
  const message = messages.find(({ author }) => author?.membershipId !== readerId) ?? messages[0];
  if (!message) return undefined;
  const { queryKey } = messagesQuery(conversationId);
  const start = appQueryCache.getQueryData(queryKey)?.messages[0]?.seq ?? message.seq;
  if (start - message.seq > MOST_MISSED) return { message, isLoaded: false };
  if (start >= message.seq) {
    const earlier = await readBackTo(read, start, message.seq);
    changeStretch(queryKey, (stretch) => joined(stretch, earlier));
  }
  return { message, isLoaded: true };
}
