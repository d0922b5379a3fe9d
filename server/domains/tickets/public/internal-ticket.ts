import type { Member } from '#server/core/accounts.ts';
import type { Priority } from '#shared/vocabulary/tickets.ts';
import { assignTicket, needPossible } from '../ticket/edits.ts';
import { openTicket } from '../ticket/open-ticket.ts';

type InternalTicket = { subject: string; priority: Priority; assigneeId: string | null };

/**
 * Part of a write: a ticket without a customer, which came out of what colleagues said to each other. `field`: where the
 * request names who gets it. Answers its id.
 */
export function openInternalTicket(
  { organizationId, membershipId: actorId }: Member,
  { assigneeId, ...ticket }: InternalTicket,
  field: string,
): string {
  const id = openTicket({ organizationId, internal: true, ...ticket }, { from: 'chat' }, { actorId });
  if (assigneeId !== null) {
    needPossible(id, assigneeId, field);
    assignTicket(id, assigneeId, { actorId });
  }
  return id;
}
