/** Messages as lists outside of chat tell of them: what was said in a line, by whom and where. */
import type { Member } from '#server/core/accounts.ts';
import { all, anyOf, sql } from '#server/core/database.ts';
import { linkInfos } from '#server/domains/files/public/temp-links.ts';
import type { ConversationLine, MessageLine, PlacedMessage } from '#shared/records/chat.ts';
import { MOST_SAVED_LISTED } from '#shared/vocabulary/my-work.ts';
import { conversationsAmong } from '../conversations/conversations.ts';
import { type AuthorRow, authorColumns, authorJoins, authorOf } from '../messages/authors.ts';
import { cardsOn } from '../messages/cards.ts';
import { readableMessages } from './access.ts';
import type { StoredExtras } from './add-message.ts';

export { unreadDirect } from '../conversations/conversations.ts';

/** More does not fit a line. */
const LONGEST = 300;

/**
 * As the database gives it: `linkIds` and `extras` are JSON text that still has to be parsed, and
 * `hasTasks` is 0 or 1.
 */
type Row = AuthorRow &
  Pick<MessageLine, 'id' | 'parentId' | 'kind' | 'at' | 'text'> & {
    conversationId: string;
    linkIds: string;
    extras: string;
    hasTasks: number;
  };

/** Those that the person reads, by their ids. What was deleted is told nowhere. */
export function messageLines(
  member: Member,
  messageIds: readonly string[],
  longest = LONGEST,
): Map<string, { message: MessageLine; conversation: ConversationLine }> {
  // Access is settled in this one query: an id that is unknown, deleted or not readable gives no
  // row and is simply missing from the map. The text is cut here already, so the rest of a long
  // one is not loaded.
  const rows = all<Row>(
    sql`select messages.id, conversationId, parentId, kind, at, substr(text, 1, ${longest}) as text, linkIds, extras,
          exists (select 1 from messageCards where messageId = messages.id and name = 'tasks') as hasTasks,
          ${authorColumns}
        from messages ${authorJoins}
        where messages.id in ${anyOf(messageIds)} and deletedAt is null and ${readableMessages(member)}`,
  );
  // The Set asks for each conversation once, however many of the messages stand in it.
  const places = new Map(
    conversationsAmong(member, [...new Set(rows.map(({ conversationId }) => conversationId))]).map(
      ({ id, kind, title, private: isPrivate, ticket }): [string, ConversationLine] => [
        id,
        { id, kind, title, private: isPrivate, ...(ticket && { ticket }) },
      ],
    ),
  );
  // Links and cards are looked up just for messages without text, to have something to show in
  // place of words. `sharedTicket` below therefore appears on wordless messages alone.
  const wordless = rows.filter(({ text }) => text === '');
  const links = linkInfos(
    member,
    wordless.flatMap(({ linkIds }) => JSON.parse(linkIds) as string[]),
  );
  const cards = cardsOn(
    member,
    wordless.map(({ id }) => id),
  );
  return new Map(
    rows.flatMap((row) => {
      const { id, parentId, kind, at, hasTasks } = row;
      const conversation = places.get(row.conversationId);
      // A line cannot be placed without its conversation, so the row is dropped.
      if (!conversation) return [];
      const { gif, forwarded, app, importedAuthor, email } = JSON.parse(row.extras) as StoredExtras;
      const ticket = cards.get(id)?.ticket;
      const linkNames = (JSON.parse(row.linkIds) as string[]).flatMap((link) => links.get(link)?.name ?? []);
      // The text shown is the first of these that is not empty: the message's own, the names of
      // its links such as "a.pdf, b.pdf", the title of a CRM card. Slicing a forwarded text can
      // split a surrogate pair, such as an emoji, at the cut; `toWellFormed` replaces the half
      // that is left.
      const message: MessageLine = {
        id,
        parentId,
        kind,
        at,
        author: authorOf(row),
        text: row.text || linkNames.join(', ') || (cards.get(id)?.crmCard?.title ?? ''),
        ...(gif && { gif }),
        ...(forwarded && {
          forwarded: { text: forwarded.text.slice(0, longest).toWellFormed(), gif: forwarded.gif },
        }),
        ...(app && { app }),
        ...(importedAuthor && { importedAuthor }),
        ...(email && { email }),
        ...(ticket && { sharedTicket: { number: ticket.visible ? ticket.number : null } }),
        ...(hasTasks === 1 && { hasTasks: true }),
      };
      return [[id, { message, conversation }]];
    }),
  );
}

/** The same in the order of the ids. */
export function placedMessages(
  member: Member,
  messageIds: readonly string[],
  longest?: number,
): PlacedMessage[] {
  const lines = messageLines(member, messageIds, longest);
  // The query promises no order, so it comes from walking the ids. Those without a line are
  // skipped, and an id given twice appears twice.
  return messageIds.flatMap((id) => {
    const line = lines.get(id);
    return line ? [{ ...line.message, conversation: line.conversation }] : [];
  });
}

/** What the person keeps for later, the latest first. */
export function savedMessages(member: Member): PlacedMessage[] {
  // Deleted and unreadable messages are filtered out before the limit, so they take no places from
  // those that can be shown.
  const saved = all<{ id: string }>(
    sql`select messageId as id from savedMessages cross join messages on messages.id = messageId
        where savedMessages.membershipId = ${member.membershipId} and deletedAt is null and ${readableMessages(member)}
        order by savedMessages.at desc limit ${MOST_SAVED_LISTED}`,
  );
  return placedMessages(
    member,
    saved.map(({ id }) => id),
  );
}
