/**
 * What people, rules and replies change of a ticket. Each is part of a write, keeps what it did in the ticket's history
 * and answers whether it did anything: a ticket that is so already stays as it is.
 */
import { tellOfEnd } from '#server/core/areas.ts';
import { now } from '#server/core/clock.ts';
import { get, run, sql, update } from '#server/core/database.ts';
import { notify } from '#server/core/notify.ts';
import { notFound, Refusal } from '#server/core/refusal.ts';
import { chosenPeople } from '#server/domains/mail/public/access.ts';
import { takersAmong } from '#server/domains/mail/public/assignment.ts';
import type { AssignReason } from '#shared/records/ticket-events.ts';
import type { TicketChange } from '#shared/rules/tickets.ts';
import type { Priority, TicketStatus } from '#shared/vocabulary/tickets.ts';
import { changeTicket } from './changes.ts';
import { type Doer, recordTicketEvent } from './events.ts';
import { type HeadRow, headColumns, headJoins } from './head.ts';
import { wakeTicket } from './snooze.ts';

/** Whom a waiting ticket waits on. */
type WaitsOn = NonNullable<TicketChange['waitingOn']>;

/**
 * Without `on`, a waiting ticket does not say whom it waits on. `chosenAt`: when the person chose it, which with a reply
 * was long before it is done.
 */
export function setStatus(
  ticketId: string,
  status: TicketStatus,
  by: Doer,
  on?: WaitsOn,
  chosenAt = now(),
): boolean {
  const ticket = ticketRow(ticketId);
  if (by.actorId) noteChoice(ticketId, chosenAt);
  const waitingOnId = on?.kind === 'member' ? on.membershipId : null;
  const isSo = !on || (on.kind === ticket.waitingOn && waitingOnId === ticket.waitingOnId);
  if (ticket.status === status && isSo) return false;
  changeTicket(ticketId, { status, waitingOn: on?.kind ?? null, waitingOnId });
  const onName = waitingOnId === null ? undefined : nameOf(waitingOnId);
  recordTicketEvent(ticketId, { kind: 'status', detail: { to: status, on: on?.kind, onName } }, by);
  if (isOpen(status) && !isOpen(ticket.status)) takeFromWhoLostIt(ticketId);
  return true;
}

const isOpen = (status: TicketStatus) => status === 'needs_reply' || status === 'waiting';

/** Part of a write, also where the ticket is so already: replies that were written before do not change it any more. */
const noteChoice = (ticketId: string, statusChosenAt: string) =>
  update('tickets', { statusChosenAt }, sql`id = ${ticketId}`);

/** To "Needs reply", from wherever it was put away and from among what machines wrote. */
export function bringBack(ticketId: string, by: Doer): boolean {
  const { status, automatic, snoozedUntil } = ticketRow(ticketId);
  if (by.actorId) noteChoice(ticketId, now());
  if (status === 'needs_reply' && !automatic && !snoozedUntil) return false;
  wakeTicket(ticketId, undefined, by);
  changeTicket(ticketId, { automatic: false });
  setStatus(ticketId, 'needs_reply', by);
  return true;
}

/** How somebody got a ticket that no colleague gave them. */
type How = { how: 'shared' | 'mailbox' | 'replied' } | { how: 'halvo_qimo'; why?: AssignReason };

/**
 * Null takes it off whoever has it. `silent`: one of many that they are given just now. `untold`: one of hundreds, which they
 * find among their tickets.
 */
export function assignTicket(
  ticketId: string,
  membershipId: string | null,
  by: Doer,
  how?: How,
  { silent = false, untold = false } = {},
): boolean {
  const ticket = holderOf(ticketId);
  if (ticket.assigneeId === membershipId) return false;
  changeTicket(ticketId, { assigneeId: membershipId });
  if (membershipId !== null) noteTurn(membershipId);
  const from = ticket.assigneeName ?? undefined;
  const to = membershipId === null ? undefined : nameOf(membershipId);
  recordTicketEvent(
    ticketId,
    { kind: 'assigned', detail: { from, to, ...how }, givenToId: membershipId },
    by,
  );
  if (ticket.assigneeId === null) tellOfEnd('newTicket', { ticketId });
  // Whoever took it, also by answering it, knows.
  if (membershipId !== null && how?.how !== 'replied' && !untold) {
    const { organizationId } = ticket;
    notify({ organizationId, actorId: by.actorId, ticketId, to: { assigned: [membershipId] }, silent });
  }
  return true;
}

/** Part of a write: a ticket that is open again does not wait for somebody who has left since, or does not see it any more. */
export function takeFromWhoLostIt(ticketId: string): void {
  const ticket = get<{ mailboxId: string | null; assigneeId: string | null }>(
    sql`select mailboxId, assigneeId from tickets where id = ${ticketId}`,
  );
  if (!ticket?.assigneeId) return;
  if (takersAmong(ticket.mailboxId, [ticket.assigneeId]).length === 0) assignTicket(ticketId, null, {});
}

/** New tickets are shared among those whose turn it was longest ago. */
function noteTurn(membershipId: string): void {
  run(
    sql`insert into sharingTurns select ${membershipId}, coalesce(max(turn), 0) + 1 from sharingTurns where true
        on conflict do update set turn = excluded.turn`,
  );
}

/** Refuses to give the ticket to somebody who cannot have it. `field`: where the request names them. */
export function needPossible(ticketId: string, membershipId: string, field: string): void {
  const reason = whyNotWith(ticketId, membershipId);
  if (reason) throw new Refusal(422, 'invalid', reason, [field]);
}

/** Refuses to take the ticket from a colleague. Whoever has it already may ask again. */
export function needUnassigned(ticketId: string, membershipId: string | null | undefined): void {
  const { assigneeId, assigneeName } = ticketRow(ticketId);
  if (assigneeId === null || assigneeId === membershipId) return;
  throw new Refusal(409, 'taken', `${assigneeName} has this ticket already.`);
}

/** Why the ticket cannot be with somebody, in a sentence for the person; null when it can. */
export function whyNotWith(ticketId: string, membershipId: string): string | null {
  const { organizationId, mailboxId, mailboxName } = ticketRow(ticketId);
  const colleague = get(
    sql`select 1 from members where id = ${membershipId} and organizationId = ${organizationId} and not guest`,
  );
  if (!colleague) return 'Someone you chose is not on the team any more.';
  const chosen = chosenPeople(mailboxId);
  if (!chosen || chosen.includes(membershipId)) return null;
  return `Only the people chosen for ${mailboxName} can be given its tickets.`;
}

export function setPriority(ticketId: string, priority: Priority, by: Doer): boolean {
  if (ticketRow(ticketId).priority === priority) return false;
  changeTicket(ticketId, { priority });
  recordTicketEvent(ticketId, { kind: 'priority', detail: { to: priority } }, by);
  return true;
}

/** Null takes it out of its category. */
export function setCategory(ticketId: string, categoryId: string | null, by: Doer): boolean {
  const ticket = ticketRow(ticketId);
  if (ticket.categoryId === categoryId) return false;
  const category = get<{ name: string }>(
    sql`select name from categories where id = ${categoryId} and organizationId = ${ticket.organizationId}`,
  );
  if (categoryId !== null && !category) throw notFound('That category is not here any more.');
  changeTicket(ticketId, { categoryId });
  const from = ticket.categoryId === null ? undefined : ticket.categoryName;
  recordTicketEvent(ticketId, { kind: 'category', detail: { from, to: category?.name } }, by);
  return true;
}

type Holder = { organizationId: string; assigneeId: string | null; assigneeName: string | null };

/** Null unlinks it. `matched`: the CRM knows their address; `created`: they were added there. */
export function setClient(
  ticketId: string,
  client: { id: string; name: string; url: string | null } | null,
  by: Doer,
  how?: 'matched' | 'created',
): boolean {
  const ticket = ticketRow(ticketId);
  const isSame = ticket.clientId === (client?.id ?? null);
  if (isSame && ticket.clientName === (client?.name ?? null)) return false;
  const { id: clientId = null, name: clientName = null, url: clientUrl = null } = client ?? {};
  changeTicket(ticketId, { clientId, clientName, clientUrl });
  // Only their name is another one.
  if (isSame && ticket.clientName !== null) return true;
  const from = ticket.clientName ?? undefined;
  recordTicketEvent(ticketId, { kind: 'client', detail: { from, to: client?.name, how } }, by);
  return true;
}

/** Who has the ticket, and nothing else of it: people are given hundreds at once. */
function holderOf(id: string): Holder {
  const row = get<Holder>(
    sql`select tickets.organizationId, assigneeId, displayName as assigneeName
        from tickets left join memberships on memberships.id = assigneeId left join users on users.id = userId
        where tickets.id = ${id}`,
  );
  if (!row) throw notFound('This ticket is not here any more.');
  return row;
}

function ticketRow(id: string): HeadRow & { organizationId: string } {
  const row = get<HeadRow & { organizationId: string }>(
    sql`select ${headColumns} from tickets ${headJoins} where tickets.id = ${id}`,
  );
  if (!row) throw notFound('This ticket is not here any more.');
  return row;
}

function nameOf(membershipId: string): string | undefined {
  return get<{ name: string }>(
    sql`select displayName as name from memberships join users on users.id = userId
        where memberships.id = ${membershipId}`,
  )?.name;
}
