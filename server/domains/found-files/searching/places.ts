/** Where files lie: on an e-mail, or on a message of team chat. Whoever reads that may open the file, and finds it. */
import type { Member } from '#server/core/accounts.ts';
import { all, anyOf, type Sql, sql } from '#server/core/database.ts';
import { readableMessages } from '#server/domains/chat/public/access.ts';
import { messageLines } from '#server/domains/chat/public/message-lines.ts';
import { hiddenMailboxes } from '#server/domains/mail/public/access.ts';
import { visibleTickets } from '#server/domains/tickets/public/access.ts';
import { writerName } from '#shared/vocabulary/chat-messages.ts';
import {
  clientPart,
  conversationPart,
  type FoundFile,
  mailboxPart,
  placePart,
  ticketPart,
  timePart,
  wayPart,
} from './parts.ts';

export type FilePlace = {
  fileId: string;
  /** The message that it came with. */
  carrierId: string;
  place: 'email' | 'chat';
  way: FoundFile['way'];
  at: string;
  ticketId: string | null;
  mailboxId: string | null;
  clientId: string | null;
  conversationId: string | null;
};

const ofTickets = (which: Sql): Sql =>
  sql`select fileId, carrierId, 'email' as place, iif(ticketMessages.kind = 'in', 'received', 'sent') as way, at,
        ticketId, mailboxId, clientId, null as conversationId
      from fileCarriers cross join ticketMessages on ticketMessages.id = carrierId
        cross join tickets on tickets.id = ticketId
      where area = 'tickets' and ${which}`;

const ofChat = (which: Sql): Sql =>
  sql`select fileId, carrierId, 'chat' as place, null as way, at, ticketId, null as mailboxId, null as clientId,
        conversationId
      from fileCarriers cross join messages on messages.id = carrierId
        cross join conversations on conversations.id = conversationId
      where area = 'chat' and messages.deletedAt is null and ${which}`;

/** Those that the person may open, each file's newest first. */
export function placesFor(member: Member, fileIds: readonly string[]): FilePlace[] {
  const these = sql`fileId in ${anyOf(fileIds)}`;
  return all<FilePlace>(
    sql`${ofTickets(sql`${these} and tickets.deletedAt is null and ${visibleTickets(member)}`)}
        union all ${ofChat(sql`${these} and ${readableMessages(member)}`)}
        order by at desc`,
  );
}

/** What the index knows of all places of a file, also on deleted tickets: somebody may bring them back. */
export function partsOfPlaces(fileId: string, organizationId: string): string[] {
  const these = sql`fileId = ${fileId}`;
  const places = all<FilePlace & { discussedId: string | null; discussedIn: string | null }>(
    sql`select places.*, discussed.id as discussedId, discussed.mailboxId as discussedIn
        from (${ofTickets(these)} union all ${ofChat(these)}) as places
          left join tickets as discussed on discussed.id = places.ticketId`,
  );
  return places.flatMap(({ place, way, at, clientId, conversationId, discussedId, discussedIn }) => [
    placePart(place),
    timePart(at.slice(0, 4)),
    timePart(at.slice(0, 7)),
    ...(way ? [wayPart(way)] : []),
    ...(clientId ? [clientPart(clientId)] : []),
    // The discussion of a ticket is read by whoever sees the ticket.
    ...(discussedId
      ? [ticketPart(discussedId), mailboxPart(discussedIn ?? organizationId)]
      : [conversationPart(conversationId ?? '')]),
  ]);
}

/**
 * Nearly nothing but what the person may open, in the language of the index: so that whoever may open ten of a hundred thousand files
 * waits no longer than others. Nothing where they read nowhere.
 */
export function reachOf(member: Member): string | undefined {
  const { organizationId, membershipId, guest, permissions } = member;
  const ids = (query: Sql) => all<{ id: string }>(query).map(({ id }) => id);
  const conversations = ids(
    sql`select conversationId as id from conversationMembers where membershipId = ${membershipId}
        ${guest ? sql`` : sql`union select id from conversations where organizationId = ${organizationId} and kind = 'channel' and not private`}`,
  );
  const parts = conversations.map(conversationPart);
  if (permissions.includes('ticket.view')) {
    const mailboxes = ids(
      sql`select id from mailboxes where organizationId = ${organizationId} and id not in ${anyOf(hiddenMailboxes(member))}`,
    );
    const letInTo = ids(sql`select ticketId as id from ticketGuests where membershipId = ${membershipId}`);
    parts.push(...[organizationId, ...mailboxes].map(mailboxPart), ...letInTo.map(ticketPart));
  }
  return parts.length > 0 ? `(${parts.map((part) => `"${part}"`).join(' OR ')})` : undefined;
}

type Told = Pick<FoundFile, 'who' | 'where' | 'client' | 'ticketId'>;
type Mail = {
  id: string;
  way: 'sent' | 'received';
  fromName: string | null;
  fromEmail: string | null;
  customerName: string | null;
  customerEmail: string | null;
  mailbox: string | null;
  clientId: string | null;
  clientName: string | null;
  ticketId: string;
};

/** What people are told of each place, by its message. */
export function toldOfPlaces(member: Member, places: readonly FilePlace[]): Map<string, Told> {
  const idsIn = (kind: FilePlace['place']) =>
    places.filter(({ place }) => place === kind).map(({ carrierId }) => carrierId);
  const mails = all<Mail>(
    sql`select ticketMessages.id, iif(ticketMessages.kind = 'in', 'received', 'sent') as way, fromName, fromEmail,
          customerName, customerEmail, mailboxes.name as mailbox, clientId, clientName, tickets.id as ticketId
        from ticketMessages join tickets on tickets.id = ticketId left join mailboxes on mailboxes.id = mailboxId
        where ticketMessages.id in ${anyOf(idsIn('email'))}`,
  );
  const told = new Map<string, Told>();
  for (const { id, way, mailbox, ticketId, clientId, clientName, ...people } of mails) {
    const customer = people.customerName || people.customerEmail;
    const sender = people.fromName || people.fromEmail || customer;
    told.set(id, {
      who: way === 'sent' ? customer : sender,
      where: mailbox,
      client: clientId && clientName ? { id: clientId, name: clientName } : null,
      ticketId,
    });
  }
  for (const [id, { message, conversation }] of messageLines(member, idsIn('chat'))) {
    const { kind, title, ticket } = conversation;
    told.set(id, {
      who: writerName(message),
      // Between two people it is called like the other one, who may also have sent the file.
      where: kind === 'channel' ? `#${title}` : kind === 'direct' ? null : title,
      client: null,
      ticketId: ticket?.id ?? null,
    });
  }
  return told;
}
