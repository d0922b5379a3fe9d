/** A whole ticket, as its page reads it and as every change of it answers. */
import type { Member } from '#server/core/accounts.ts';
import { fromNow } from '#server/core/clock.ts';
import { all, get, sql } from '#server/core/database.ts';
import { notFound } from '#server/core/refusal.ts';
import { knownClients } from '#server/domains/crm/public/clients.ts';
import { crmStateOf } from '#server/domains/crm/public/link.ts';
import { chosenPeople } from '#server/domains/mail/public/access.ts';
import { hasQimo } from '#server/domains/qimo/public/access.ts';
import type { ChatHandOver, Ticket, TicketGuest } from '#shared/records/tickets.ts';
import { messagesOf, newestMessage } from '../messages/messages.ts';
import { visibleTickets } from '../public/access.ts';
import { VISITOR_ONLINE_MS } from '../public/live-chats.ts';
import { draftOf } from '../replies/drafts.ts';
import { holdsOf } from '../replies/holds.ts';
import { replyAddresses } from '../replies/reply-addresses.ts';
import { eventsOf } from './events.ts';
import { asHead, type HeadRow, headColumns, headJoins } from './head.ts';
import { remindersOf } from './reminders.ts';

/**
 * `headColumns` selects `tickets.*`, so these columns arrive without being named in the query.
 * `answers` and `productTicket` are still JSON text here.
 */
type Row = HeadRow & {
  createdAt: string;
  visitorSeenAt: string | null;
  leadReason: ChatHandOver['reason'] | null;
  leadAt: string | null;
  answers: string;
  productTicket: string | null;
};

/**
 * What a member may see is part of the query itself, so a hidden ticket and one that does not
 * exist end in the same refusal. `newTicketRoute` also answers with this, inside its write, and so
 * reads what that write has just stored.
 */
export function ticketFor(member: Member, id: string): Ticket {
  const row = get<Row>(
    sql`select ${headColumns} from tickets ${headJoins} where tickets.id = ${id} and ${visibleTickets(member)}`,
  );
  if (!row) throw notFound('This ticket is not here any more.');
  const head = asHead(row);
  // Decides more than the buttons: without this permission `holds` comes back empty and `draft`
  // null, whatever is stored.
  const works = member.permissions.includes('ticket.work');
  const holds = holdsOf(id, member);
  const draft = draftOf(id);
  // A draft that belongs to a hold is no longer waiting: if a hold has the draft's id as its
  // `draftId`, `draftBy` is left out. Otherwise `draftBy` is told even to those who may not read
  // the draft, so they know that somebody is writing.
  const draftWaits = draft && !holds.some(({ draftId }) => draftId === draft.id);
  return {
    ...head,
    crm: crmStateOf(member.organizationId),
    suggestions: head.client ? [] : suggestionsFor(member, head.customer?.email),
    mailboxPeople: chosenPeople(row.mailboxId),
    visitor: visitorOf(row.visitorSeenAt),
    lead: row.leadReason && row.leadAt ? { reason: row.leadReason, at: row.leadAt } : null,
    productTicket: JSON.parse(row.productTicket ?? 'null') as Ticket['productTicket'],
    answers: JSON.parse(row.answers) as Ticket['answers'],
    createdAt: row.createdAt,
    reminders: remindersOf(id, member.membershipId),
    guests: guestsOf(id),
    events: eventsOf(id),
    can: { reply: works, discuss: works, manage: member.permissions.includes('varno.manage') },
    messages: messagesOf(id, member),
    newestMessageId: newestMessage(id)?.id ?? null,
    holds: works ? holds : [],
    draft: works ? draft : null,
    ...(draftWaits && { draftBy: draft.madeBy }),
    ...replyAddresses(id, member.organizationId, head.customer),
    kettoAi: hasQimo(member),
  };
}

/** Clients of the CRM with the customer's address, as far as it was asked for them. */
const suggestionsFor = ({ organizationId }: Member, email: string | null | undefined) =>
  knownClients(organizationId, email).clients.map(({ id, name }) => ({ id, name }));

/**
 * Null means that no visitor was ever seen. Otherwise the times are compared as text, which needs
 * both in the same ISO form. A visitor last seen before the cutoff is offline but keeps
 * `lastSeenAt`.
 */
function visitorOf(lastSeenAt: string | null): Ticket['visitor'] {
  return lastSeenAt ? { online: lastSeenAt > fromNow(-VISITOR_ONLINE_MS), lastSeenAt } : null;
}

/**
 * The two sides are joined differently on purpose of the result: a guest without a row in
 * `members` drops out of the list, while a guest whose host is unknown stays, with `byName` null.
 * Hosts are looked up in `memberships`, not in `members`.
 */
function guestsOf(ticketId: string): TicketGuest[] {
  return all(
    sql`select membershipId, guests.displayName as name, hosts.displayName as byName, at
        from ticketGuests
          join members as guest on guest.id = membershipId join users as guests on guests.id = guest.userId
          left join memberships as host on host.id = byId left join users as hosts on hosts.id = host.userId
        where ticketId = ${ticketId} order by at`,
  );
}
