import type { Member } from '#server/core/accounts.ts';
import type { Priority } from '#shared/vocabulary/tickets.ts';
import { assignTicket, needPossible } from '../ticket/edits.ts';
import { openTicket } from '../ticket/open-ticket.ts';

type InternalTicket = {
  subject: string;
  priority: Priority;
  assigneeId: string | null;
  /** Tells a request that comes twice from another one. */
  madeBy?: string;
};

/**
 * Part of a write: a ticket without a customer. `field`: where the request names who gets it; `from`: where it was made.
 * Answers its id.
 */
export function openInternalTicket(
  { organizationId, membershipId: actorId }: Member,
  { assigneeId, ...ticket }: InternalTicket,
  field: string,
  from: 'chat' | 'inbox',
): string {
  const id = openTicket({ organizationId, internal: true, ...ticket }, { from }, { actorId });
  if (assigneeId !== null) {
    needPossible(id, assigneeId, field);
    assignTicket(id, assigneeId, { actorId });
  }
  return id;
}
