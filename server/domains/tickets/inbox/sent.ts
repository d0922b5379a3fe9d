/** The e-mails that the team has sent, replies and new ones alike. */
import type { Member } from '#server/core/accounts.ts';
import { all, anyOf, joinSql, sql } from '#server/core/database.ts';
import type { SentEmail, SentEmails } from '#shared/records/emails.ts';
import type { Delivery } from '#shared/records/messages.ts';
import type { SentListQuery } from '#shared/rules/tickets.ts';
import { previewOf } from '../messages/messages.ts';
import { visibleTickets } from '../public/access.ts';
import { messagesFound, messagesOfFew, messagesOfRareWord } from './search.ts';

/**
 * A row as the database gives it: `to` is a JSON list, and historic, sentOutside and locked are 1
 * or 0.
 */
type Row = {
  id: string;
  ticketId: string;
  number: number;
  to: string;
  subject: string | null;
  text: string;
  at: string;
  authorId: string | null;
  authorName: string | null;
  mailboxName: string | null;
  recalledAt: string | null;
  historic: number;
  sentOutside: number;
  locked: number;
  delivery: Delivery | null;
};

/** Of the tickets that the person sees, the latest first. */
export function listSent(member: Member, { mailbox, q, cursor, limit }: SentListQuery): SentEmails {
  // Time and id of the last e-mail on the page before, as `next` joins them below. The id settles
  // the order of e-mails with the same time.
  const [at, id] = cursor?.split('_') ?? [];
  const isSeen = sql`${visibleTickets(member)} and ${mailbox ? sql`tickets.mailboxId = ${mailbox}` : sql`true`}`;
  // Narrows where to look, and the conditions below still decide. A person who sees 299 tickets
  // gets the keys of their messages; from 300 on this is undefined, and a search tries its rarer
  // words instead. An empty list counts as found and gives no rows, while undefined leaves the
  // whole table to go through.
  const few = messagesOfFew(isSeen) ?? (q ? messagesOfRareWord(member.organizationId, q) : undefined);
  // SQLite keeps the order of a cross join, so the few keys are read first and each leads to its
  // message.
  const messages = few
    ? sql`${anyOf(few)} as few cross join ticketMessages on ticketMessages.rowKey = few.value`
    : sql`ticketMessages`;
  const conditions = [
    // As the index `sentEmails` has them.
    sql`ticketMessages.organizationId = ${member.organizationId} and kind = 'out' and via = 'email' and autoReply = 0`,
    isSeen,
    ...(at && id ? [sql`(ticketMessages.at, ticketMessages.id) < (${at}, ${id})`] : []),
    ...(q ? [messagesFound(q)] : []),
  ];
  // Mailbox, lock and author are joined from the left, so an e-mail without one of them is still
  // listed. The subject kept with a lock goes before the message's own.
  const rows = all<Row>(
    sql`select ticketMessages.*, number, displayName as authorName, mailboxes.name as mailboxName,
          coalesce(lockedEmails.subject, ticketMessages.subject) as subject,
          lockedEmails.key is not null as locked
        from ${messages} cross join tickets on tickets.id = ticketId
          left join mailboxes on mailboxes.id = mailboxId
          left join lockedEmails on ticketMessageId = ticketMessages.id
          left join memberships on memberships.id = authorId left join users on users.id = userId
        where ${joinSql(conditions, ' and ')}
        order by ticketMessages.at desc, ticketMessages.id desc limit ${limit + 1}`,
  );
  const shown = rows.slice(0, limit);
  // The extra row only tells that more follow. The cursor comes from the last e-mail shown, so
  // that the extra one opens the next page.
  const last = rows.length > limit ? shown.at(-1) : undefined;
  return { data: shown.map(asSentEmail), next: last ? `${last.at}_${last.id}` : null };
}

/**
 * An author needs both an id and a name: when the joins find no user for the id, the author is
 * null.
 */
const asSentEmail = (row: Row): SentEmail => ({
  id: row.id,
  ticketId: row.ticketId,
  ticketNumber: row.number,
  to: JSON.parse(row.to) as string[],
  subject: row.subject,
  preview: previewOf(row.text),
  at: row.at,
  author: row.authorId && row.authorName ? { membershipId: row.authorId, name: row.authorName } : null,
  mailbox: row.mailboxName === null ? null : { name: row.mailboxName },
  recalled: row.recalledAt !== null,
  historic: row.historic === 1,
  sentOutside: row.sentOutside === 1,
  locked: row.locked === 1,
  delivery: row.delivery,
});
