/** Passes messages on to other conversations. */
import type { z } from 'zod';
import type { Member } from '#server/core/accounts.ts';
import { fromAreas } from '#server/core/areas.ts';
import { all, sql, update, write } from '#server/core/database.ts';
import { Refusal } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import type { ChatMessage } from '#shared/records/chat.ts';
import { forwardMessageRule } from '#shared/rules/chat.ts';
import { canForward, partToForward } from '#shared/vocabulary/chat-messages.ts';
import { conversationFor } from '../conversations/conversations.ts';
import { addMessage } from '../public/add-message.ts';
import type { Carried } from '../public/cards.ts';
import { takeBackAttempts } from './attempts.ts';
import { messageFor, wholeMessage } from './messages.ts';
import { checkContent, postedWith } from './posting.ts';

export const forwardingRoutes = [
  route(
    'POST',
    '/chat/messages/:message/forward',
    { can: 'chat.use', sees: { message: wholeMessage }, body: forwardMessageRule },
    ({ member, message, body }) =>
      write(() => {
        // If a message was already posted with this client key, its id is used and `forward` does
        // not run, so a request that is sent again adds no second copy.
        const earlier = postedWith(member, body.conversationId, body.clientKey);
        return messageFor(member, earlier ?? forward(member, message, body));
      }),
  ),
];

type Forwarding = z.output<typeof forwardMessageRule>;

/** The files go along, and stay when the first message is deleted. */
function forward(
  member: Member,
  message: ChatMessage,
  { conversationId, text, clientKey, insteadOf }: Forwarding,
): string {
  // This is checked before anything is stored, because seeing a message is enough to reach this
  // route.
  if (!canForward(message)) throw new Refusal(422, 'invalid', 'This message cannot be forwarded.');
  const part = partToForward(message);
  const fileIds = message.files.map(({ id }) => id);
  // The files of the old message are checked as content of the new one, against the conversation
  // that receives it. Mentions are empty, so forwarding mentions nobody.
  checkContent(member, conversationFor(member, conversationId), { text, mentions: [], fileIds });
  // `from` is reduced to a message id, or null when the part has none. What a reader sees of that
  // source is looked up anew at each reading, in `messagesWhere`.
  const id = addMessage(conversationId, {
    authorId: member.membershipId,
    clientKey,
    text,
    fileIds,
    card: cardToForward(message.id),
    extras: { forwarded: { ...part, from: part.from?.messageId ?? null } },
  });
  // They still belong to the message that brought them, and their time goes on.
  const linkIds = message.links.map((link) => link.id);
  // The links are written onto the row after it exists, as ids alone. The new message thereby
  // points to the same links as the old one, and no second link is made.
  update('messages', { linkIds: JSON.stringify(linkIds) }, sql`id = ${id}`);
  takeBackAttempts(member, insteadOf);
  return id;
}

/**
 * Gathers the card names that the areas mark with `isForwarded`, then takes the first card of the
 * message that bears one of them. At most one card goes along, and undefined means that the new
 * message gets none.
 */
function cardToForward(messageId: string): Carried | undefined {
  // Areas may declare several kinds of cards each, so both levels are flattened. A kind that is
  // not marked yields an empty list and disappears.
  const goAlong = fromAreas('messageCards').flatMap(([, cards]) =>
    Object.entries(cards).flatMap(([name, { isForwarded }]) => (isForwarded ? name : [])),
  );
  return all<Carried>(sql`select name, recordId from messageCards where messageId = ${messageId}`).find(
    ({ name }) => goAlong.includes(name),
  );
}
