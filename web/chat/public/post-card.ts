import type { SentMessage } from '#shared/records/chat.ts';
import type { NewCard } from '#shared/rules/chat.ts';
import { markJustSent } from '../data/just-sent.ts';
import { insertSentMessage } from '../data/loaded-messages.ts';
import { postMessage } from '../data/queries.ts';

/** Posts what a feature puts into a conversation (`post` of its card on the server), and shows it there. */
export async function postCard<Card extends NewCard>(
  conversationId: string,
  card: Card,
): Promise<SentMessage> {
  const sent = await postMessage(conversationId, card);
  markJustSent(sent.id);
  insertSentMessage(conversationId, sent);
  return sent;
}
