/** The CRM keeps a short summary of each ticket of its clients, never the messages. */
import { all, get, run, sql, write } from '#server/core/database.ts';
import { outgoingKind, sendOut, untilItArrives } from '#server/core/outgoing.ts';
import { settings } from '#server/core/settings.ts';
import { askCrm, unlessRefused } from '#server/domains/crm/public/ask.ts';
import { linkOf, needLink } from '#server/domains/crm/public/link.ts';
import type { CrmTicket } from '#shared/rules/crm-exchange.ts';
import { shorten } from '#shared/texts/shorten.ts';
import { nameClient } from './matching.ts';

/**
 * Only the id of the ticket waits in the queue. The summary is read at the moment of sending, so a
 * delayed or repeated attempt carries the ticket as it is then, not as it was when the news was
 * queued.
 */
const ticketNews = outgoingKind<{ ticketId: string }>('crm-ticket', {
  retryAfter: untilItArrives,
  send: ({ organizationId, data: { ticketId } }) =>
    unlessRefused(async () => {
      const ticket = summaryOf(ticketId);
      // The ticket was erased before its turn came, so there is nothing left to tell.
      if (!ticket) return;
      await askCrm(needLink(organizationId), 'PUT', `tickets/${ticketId}`, { body: ticket, insists: true });
      // Written only after the CRM has taken the summary, since a row here means that it holds
      // one. Sending the same ticket again keeps the one row.
      write(() => {
        // The ticket may have been erased meanwhile.
        run(
          sql`insert into crmTickets select id, organizationId from tickets where id = ${ticketId} on conflict do nothing`,
        );
      });
    }),
});

/** What only one person of the team sees is nothing for everybody there. */
const isOnePersons = sql`exists (select 1 from mailboxes where mailboxes.id = tickets.mailboxId and access = 'chosen'
      and (select count(*) from mailboxPeople where mailboxPeople.mailboxId = mailboxes.id) < 2)`;

const MOST_AT_ONCE = 500;

/** Part of the write that connects it: those of its clients whom somebody wrote with last. */
export function tellOfAllTickets(organizationId: string): void {
  // With 800 such tickets, the 500 with the latest messages are told of now. An older one follows
  // when something next calls tellOfClientsTicket for it.
  const tickets = all<{ id: string }>(
    sql`select id from tickets where organizationId = ${organizationId} and clientId is not null
        order by lastMessageAt desc limit ${MOST_AT_ONCE}`,
  );
  for (const { id } of tickets) tellOfClientsTicket(id);
}

/** Part of a write. */
export function tellOfClientsTicket(ticketId: string): void {
  // A ticket without a client still passes if the CRM was told of it before. Without that second
  // condition, a ticket taken off its client would stay in the client's file there.
  const ticket = get<{
    organizationId: string;
    clientId: string | null;
    clientName: string | null;
    isPrivate: number;
  }>(
    sql`select organizationId, clientId, clientName, ${isOnePersons} as isPrivate from tickets where id = ${ticketId}
          and (clientId is not null or exists (select 1 from crmTickets where crmTickets.ticketId = tickets.id))`,
  );
  const link = ticket && linkOf(ticket.organizationId);
  if (!link) return;
  const { organizationId, clientId, clientName, isPrivate } = ticket;
  // Comes before the check for private tickets, so those get the name of their client as well,
  // though no summary of them leaves.
  if (clientId !== null && clientName === null) nameClient(link, ticketId);
  // A mailbox with chosen access and 0 or 1 people counts as private; with 2 its tickets are told
  // of.
  if (isPrivate) return;
  sendOut(ticketNews, { organizationId, receiverId: link.id, data: { ticketId }, about: ticketId });
}

type Row = {
  clientId: string | null;
  mailboxId: string | null;
  mailboxName: string;
  address: string;
  number: number;
  subject: string;
  status: CrmTicket['status'];
  assigneeUserId: string | null;
  assigneeName: string | null;
  category: string | null;
  lastMessageAt: string;
  changedAt: string;
  deletedAt: string | null;
};

/**
 * The left joins keep the row of a ticket that has no mailbox, category or assignee; those fields
 * are then null.
 */
function summaryOf(id: string): CrmTicket | undefined {
  const row = get<Row>(
    sql`select clientId, mailboxId, mailboxes.name as mailboxName, address, number, subject, tickets.status,
          users.id as assigneeUserId, displayName as assigneeName, categories.name as category, lastMessageAt,
          changedAt, deletedAt
        from tickets left join mailboxes on mailboxes.id = mailboxId left join categories on categories.id = categoryId
          left join memberships on memberships.id = assigneeId left join users on users.id = userId
        where tickets.id = ${id}`,
  );
  if (!row) return undefined;
  // Taken out here are the columns that must not go as they are. Everything left in ticket is
  // sent, so a column added to the query goes to the CRM unless it is named here.
  const { clientId, mailboxId, mailboxName, address, changedAt, deletedAt, ...ticket } = row;
  // The version is the time of the last change in milliseconds, so a later state has a higher
  // number. A mailbox with an empty name goes by its address.
  return {
    ...ticket,
    // From the file of a client it goes when it is deleted, and comes back with it.
    clientId: deletedAt === null ? clientId : null,
    mailbox: mailboxId ? { id: mailboxId, name: shorten(mailboxName, 80) || address, address } : null,
    subject: shorten(ticket.subject, 300),
    assigneeName: ticket.assigneeName && shorten(ticket.assigneeName, LONGEST_NAME),
    url: `${settings.url || 'http://localhost'}/app/tickets/${id}`,
    version: Date.parse(changedAt),
    lastReply: lastReplyOn(id),
  };
}

/** People may have longer names than the CRM takes. */
const LONGEST_NAME = 120;

function lastReplyOn(ticketId: string): CrmTicket['lastReply'] {
  // Automatic replies do not count as an answer from the team. A reply whose author has left the
  // team is still found, with null for the person.
  const reply = get<NonNullable<CrmTicket['lastReply']>>(
    sql`select ticketMessages.id as messageId, at, users.id as byUserId, displayName as byName
        from ticketMessages left join memberships on memberships.id = authorId left join users on users.id = userId
        where ticketId = ${ticketId} and kind = 'out' and not autoReply order by at desc limit 1`,
  );
  return reply ? { ...reply, byName: reply.byName && shorten(reply.byName, LONGEST_NAME) } : null;
}
