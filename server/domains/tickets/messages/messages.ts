/** What customers and the team write to each other on tickets. */
import { randomUUID } from 'node:crypto';
import type { Member } from '#server/core/accounts.ts';
import { fromAreas } from '#server/core/areas.ts';
import { now } from '#server/core/clock.ts';
import { all, anyOf, get, insert, run, type Sql, sql, update } from '#server/core/database.ts';
import { recordOf } from '#server/core/records.ts';
import { notFound } from '#server/core/refusal.ts';
import { carryFiles } from '#server/domains/files/public/carriers.ts';
import { fileInfos } from '#server/domains/files/public/records.ts';
import { fileLinksOf } from '#server/domains/mail/public/file-links.ts';
import { locksOf } from '#server/domains/mail/public/locked-emails.ts';
import type { Attachment, Delivery, Reaction, TicketMessage } from '#shared/records/messages.ts';
import { ownText } from '#shared/vocabulary/quoted-text.ts';
import { MESSAGE_ROWS } from '../tables.ts';
import { tellOfTicket } from '../ticket/changes.ts';

export type NewMessage = Pick<TicketMessage, 'kind' | 'via' | 'text'> &
  Partial<
    Pick<
      TicketMessage,
      'subject' | 'html' | 'from' | 'to' | 'cc' | 'bcc' | 'byQimo' | 'autoReply' | 'sentOutside' | 'historic'
    >
  > & {
    at?: string;
    /** A machine answered for the customer, who may not even have read anything. */
    automaticAnswer?: boolean;
    /** Where the sender wants the answer, when that is another address. */
    replyTo?: string | null;
    authorId?: string | null;
    clientKey?: string | null;
    delivery?: Delivery | null;
    deliveryError?: string | null;
    attachments?: readonly NewAttachment[];
  };

/** `fileId` is null for what was not kept. */
export type NewAttachment = {
  fileId: string | null;
  name: string;
  size: number;
  note?: string | null;
  inline?: boolean;
};

const PREVIEW_LENGTH = 200;

type TicketRow = { rowKey: number; organizationId: string; lastMessageAt: string; messageCount: number };
type Row = {
  id: string;
  kind: TicketMessage['kind'];
  via: TicketMessage['via'];
  at: string;
  subject: string | null;
  fromName: string | null;
  fromEmail: string | null;
  replyTo: string | null;
  to: string;
  cc: string;
  bcc: string;
  authorId: string | null;
  authorName: string | null;
  byQimo: number;
  autoReply: number;
  sentOutside: number;
  historic: number;
  delivery: Delivery | null;
  deliveryError: string | null;
  recalledAt: string | null;
  recalledBy: string | null;
  clientKey: string | null;
  text: string;
  html: string | null;
};

export type StoredMessage = Pick<
  Row,
  'id' | 'kind' | 'via' | 'delivery' | 'autoReply' | 'recalledAt' | 'to' | 'cc' | 'bcc'
> & { ticketId: string };

export const messageOnTicket = recordOf<StoredMessage>(
  sql`ticketMessages`,
  (_, { ticket }) => sql`ticketId = ${ticket}`,
  'This email is not here any more.',
);

/** Part of a write: adds a message and keeps what lists tell of the ticket. Answers the message's id. */
export function addMessage(ticketId: string, message: NewMessage): string {
  const { from, to = [], cc = [], bcc = [], attachments = [], at = now(), ...columns } = message;
  const ticket = get<TicketRow>(
    sql`select rowKey, organizationId, lastMessageAt, messageCount from tickets where id = ${ticketId}`,
  );
  if (!ticket) throw notFound('This ticket is not here any more.');
  const id = randomUUID();
  insert('ticketMessages', {
    rowKey: nextRow(ticket.rowKey),
    id,
    organizationId: ticket.organizationId,
    ticketId,
    at,
    ...columns,
    fromName: from?.name,
    fromEmail: from?.email,
    to: JSON.stringify(to),
    cc: JSON.stringify(cc),
    bcc: JSON.stringify(bcc),
  });
  attachments.forEach((attachment, position) =>
    insert('attachments', { messageId: id, position, inline: false, ...attachment }),
  );
  const fileIds = attachments.flatMap(({ fileId }) => fileId ?? []);
  if (fileIds.length > 0) carryFiles(fileIds, { area: 'tickets', placeId: ticketId, id });
  // Mail from before the mailbox was connected can be brought in later, and an automatic reply tells nobody anything.
  const isLatest = ticket.messageCount === 0 || (at >= ticket.lastMessageAt && !message.autoReply);
  // Of a photo that came in a chat there are no words.
  const preview = previewOf(message.text) || (message.via === 'chat' ? (attachments[0]?.name ?? '') : '');
  const latest = isLatest && { lastMessageAt: at, preview };
  update(
    'tickets',
    { messageCount: ticket.messageCount + 1, changedAt: now(), ...latest },
    sql`id = ${ticketId}`,
  );
  tellOfTicket(ticketId);
  if (message.via === 'chat') for (const [, tell] of fromAreas('tellVisitor')) tell(ticketId);
  return id;
}

/** Part of a write that took messages away: what lists tell of the ticket is that of the others. */
export function summarizeMessages(ticketId: string): void {
  const latest = get<{ at: string; text: string }>(
    sql`select at, text from ticketMessages where ticketId = ${ticketId}
        order by autoReply, at desc, rowKey desc limit 1`,
  );
  run(
    sql`update tickets set lastMessageAt = coalesce(${latest?.at}, createdAt), preview = ${previewOf(latest?.text ?? '')},
          messageCount = (select count(*) from ticketMessages where ticketId = tickets.id), changedAt = ${now()}
        where id = ${ticketId}`,
  );
  tellOfTicket(ticketId);
}

function nextRow(ticketKey: number): number {
  const first = ticketKey * MESSAGE_ROWS;
  const last = get<{ rowKey: number | null }>(
    sql`select max(rowKey) as rowKey from ticketMessages where rowKey between ${first} and ${first + MESSAGE_ROWS - 1}`,
  );
  return (last?.rowKey ?? first) + 1;
}

/** Part of a write: the file that came with messages is shown in another way. */
export function tellOfAttachment(fileId: string): void {
  const tickets = all<{ id: string }>(
    sql`select distinct placeId as id from fileCarriers where fileId = ${fileId} and area = 'tickets'`,
  );
  for (const { id } of tickets) tellOfTicket(id);
}

type Newest = { id: string; rowKey: number };

/** The message that came here last, whenever it was written. */
export const newestMessage = (ticketId: string): Newest | undefined =>
  get(sql`select id, rowKey from ticketMessages where ticketId = ${ticketId} order by rowKey desc limit 1`);

/** Up to where somebody has read a ticket whose newest message they name, for `wroteAfter`. Without one: all of it. */
export function seenRow(ticketId: string, newestMessageId?: string | null): number | null {
  const named = get<Newest>(
    sql`select id, rowKey from ticketMessages where ticketId = ${ticketId} and id = ${newestMessageId}`,
  );
  return (named ?? newestMessage(ticketId))?.rowKey ?? null;
}

/**
 * A condition on the table `ticketMessages`: what a customer wrote that was not here yet when `row` was the newest message.
 * When their mail server got it does not matter, since nobody here could see it until it was read in.
 */
export const wroteAfter = (row: Sql): Sql =>
  sql`kind = 'in' and not historic and not automaticAnswer and rowKey > ${row}`;

export const hasWrittenAfter = (ticketId: string, row: number | null): boolean =>
  get(sql`select 1 from ticketMessages where ticketId = ${ticketId} and ${wroteAfter(sql`${row}`)}`) !==
  undefined;

export function previewOf(text: string): string {
  const words = (ownText(text) || text)
    .slice(0, PREVIEW_LENGTH * 3)
    .replace(/\s+/g, ' ')
    .trim();
  return words.slice(0, PREVIEW_LENGTH).toWellFormed();
}

/** The client key of the e-mail that goes after a recalled one. */
export const followUpKey = (messageId: string): string => `recall-${messageId}`;

/** The ticket's messages as the member reads them, oldest first. */
export function messagesOf(ticketId: string, { membershipId }: Member): TicketMessage[] {
  const rows = all<Row>(
    sql`select ticketMessages.*, authors.displayName as authorName, recallers.displayName as recalledBy
        from ticketMessages
          left join memberships as author on author.id = authorId left join users as authors on authors.id = author.userId
          left join memberships as recaller on recaller.id = recalledById
          left join users as recallers on recallers.id = recaller.userId
        where ticketId = ${ticketId} order by at, rowKey`,
  );
  const messageIds = anyOf(rows.map(({ id }) => id));
  const attachments = attachmentsOf(messageIds);
  const reactions = reactionsTo(messageIds, membershipId);
  const fileLinks = fileLinksOf(messageIds);
  const locks = locksOf(messageIds);
  return rows.map((row) => ({
    id: row.id,
    kind: row.kind,
    via: row.via,
    at: row.at,
    subject: row.subject,
    text: row.text,
    html: row.html,
    from: { name: row.fromName, email: row.fromEmail },
    to: JSON.parse(row.to) as string[],
    cc: JSON.parse(row.cc) as string[],
    bcc: JSON.parse(row.bcc) as string[],
    author: row.authorId && row.authorName ? { membershipId: row.authorId, name: row.authorName } : null,
    ...(row.authorId === membershipId && row.clientKey !== null && { clientKey: row.clientKey }),
    byQimo: row.byQimo === 1,
    autoReply: row.autoReply === 1,
    sentOutside: row.sentOutside === 1,
    historic: row.historic === 1,
    delivery: row.delivery,
    deliveryError: row.deliveryError,
    recalled: row.recalledAt
      ? {
          by: row.recalledBy ? { name: row.recalledBy } : null,
          at: row.recalledAt,
          followedUp: rows.some(
            (other) => other.clientKey === followUpKey(row.id) && other.delivery !== 'failed',
          ),
        }
      : null,
    locked: locks.get(row.id) ?? null,
    fileLink: fileLinks.get(row.id) ?? null,
    reactions: reactions.get(row.id) ?? [],
    attachments: attachments.get(row.id) ?? [],
  }));
}

function attachmentsOf(messageIds: Sql): Map<string, Attachment[]> {
  const rows = all<
    Omit<Attachment, 'file' | 'inline'> & { messageId: string; fileId: string | null; inline: number }
  >(sql`select * from attachments where messageId in ${messageIds} order by messageId, position`);
  const files = fileInfos(rows.flatMap(({ fileId }) => fileId ?? []));
  const attachments = new Map<string, Attachment[]>();
  for (const { messageId, fileId, name, size, note, inline } of rows) {
    const file = (fileId && files.get(fileId)) || null;
    const attachment = { file, name: file?.name ?? name, size, note, inline: inline === 1 };
    attachments.set(messageId, [...(attachments.get(messageId) ?? []), attachment]);
  }
  return attachments;
}

function reactionsTo(messageIds: Sql, membershipId: string): Map<string, Reaction[]> {
  const rows = all<{ messageId: string; emoji: string; count: number; mine: number; names: string }>(
    sql`select messageId, emoji, count(*) as count, max(membershipId = ${membershipId}) as mine,
          json_group_array(displayName order by at) as names
        from messageReactions join memberships on memberships.id = membershipId join users on users.id = userId
        where messageId in ${messageIds} group by messageId, emoji order by min(at)`,
  );
  const reactions = new Map<string, Reaction[]>();
  for (const { messageId, emoji, count, mine, names } of rows) {
    const people = (JSON.parse(names) as string[]).map((name) => ({ name }));
    reactions.set(messageId, [
      ...(reactions.get(messageId) ?? []),
      { emoji, count, mine: mine === 1, people },
    ]);
  }
  return reactions;
}
