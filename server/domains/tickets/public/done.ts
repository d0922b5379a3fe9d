import type { Member } from '#server/core/accounts.ts';
import { bringBack, setStatus } from '../ticket/edits.ts';

/** Part of a write: somebody ticks the ticket off, or opens it again, from elsewhere in the app. */
export function setTicketDone({ membershipId }: Member, ticketId: string, isDone: boolean): void {
  const by = { actorId: membershipId };
  if (isDone) setStatus(ticketId, 'done', by);
  else bringBack(ticketId, by);
}
