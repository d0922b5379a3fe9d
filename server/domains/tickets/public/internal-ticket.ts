/*
 * Opens a ticket on behalf of a member, in that member's organization, and answers its id. The
 * right to do so is checked before anything is written; then the ticket is opened, given to
 * somebody if one was chosen, and given its priority. The member is passed as the actor of each of
 * these steps.
 */
import type { Member } from '#server/core/accounts.ts';
import { forbidden } from '#server/core/refusal.ts';
import { mayCreateTickets } from '#server/domains/settings/public/vavado-settings.ts';
import type { TicketHappening } from '#shared/records/ticket-events.ts';
import type { Priority } from '#shared/vocabulary/tickets.ts';
import { assignTicket, needPossible, setPriority } from '../ticket/edits.ts';
import { openTicket } from '../ticket/open-ticket.ts';

type InternalTicket = {
  subject: string;
  priority: Priority;
  assigneeMembershipId?: string | null | undefined;
  /** The request that made it, by a key of its own. */
  madeBy?: string;
};
/**
 * Taken from the shared type of the `created` event, so an origin added there is accepted here as
 * well.
 */
type MadeFrom = Extract<TicketHappening, { kind: 'created' }>['detail']['from'];

/** Part of a write: a ticket that no customer wrote. Answers its id. */
export function openInternalTicket(
  member: Member,
  { assigneeMembershipId: assigneeId, priority, ...ticket }: InternalTicket,
  from: MadeFrom,
): string {
  if (!mayCreateTickets(member)) {
    throw forbidden('Making internal tickets is limited to chosen people in this vavado.');
  }
  const by = { actorId: member.membershipId };
  const id = openTicket({ organizationId: member.organizationId, internal: true, ...ticket }, { from }, by);
  // Null, undefined and an empty id all leave the ticket with nobody. The check takes the ticket's
  // id, so it has to come after the opening.
  if (assigneeId) {
    needPossible(id, assigneeId, 'assigneeMembershipId');
    assignTicket(id, assigneeId, by);
  }
  setPriority(id, priority, by);
  return id;
}
