/** What it means for a ticket that a reply has gone, or that it did not arrive. */
import { get, sql } from '#server/core/database.ts';
import { hasWrittenAfter } from '../messages/messages.ts';
import { changeTicket } from '../ticket/changes.ts';
import { restoreTicket } from '../ticket/deleted.ts';
import { assignTicket, setStatus, takeFromWhoLostIt, whyNotWith } from '../ticket/edits.ts';
import { recordTicketEvent } from '../ticket/events.ts';
import type { HoldRow } from './hold-row.ts';

/** `at`: when it was written. */
type GoneReply = Pick<HoldRow, 'authorId' | 'then' | 'at' | 'seenRow' | 'keepsStatus'>;

/** Part of a write. Whoever answers a ticket that nobody has takes it. */
export function replyHasGone(
  ticketId: string,
  { authorId, then, at, seenRow, keepsStatus }: GoneReply,
): void {
  const by = { actorId: authorId };
  const ticket = get<{ assigneeId: string | null; statusChosenAt: string | null }>(
    sql`select assigneeId, statusChosenAt from tickets where id = ${ticketId}`,
  );
  if (authorId && !ticket?.assigneeId && !whyNotWith(ticketId, authorId)) {
    assignTicket(ticketId, authorId, by, { how: 'replied' });
  }
  // Nobody answers a machine.
  changeTicket(ticketId, { automatic: false });
  // Somebody may have chosen another status while it waited, for days where it was scheduled.
  const isOverruled = (ticket?.statusChosenAt ?? '') > at;
  if (keepsStatus || isOverruled || hasWrittenAfter(ticketId, seenRow)) return;
  setStatus(ticketId, then, by, then === 'waiting' ? { kind: 'customer' } : undefined, at);
}

/**
 * Part of a write. Nobody looks at a ticket that waits or is done, so it needs a reply again. `isHere`: the e-mail has not left. Then it
 * also comes back from where a colleague has deleted it or called it spam meanwhile.
 */
export function replyDidNotArrive(ticketId: string, isHere: boolean): void {
  if (isHere) restoreTicket(ticketId, {});
  const isPutAway = get(
    sql`select 1 from tickets where id = ${ticketId} and (inboxView in ('waiting', 'done', 'snoozed') or (${isHere} and inboxView = 'spam'))`,
  );
  if (!isPutAway) return;
  changeTicket(ticketId, { status: 'needs_reply', waitingOn: null, waitingOnId: null, snoozedUntil: null });
  recordTicketEvent(ticketId, { kind: 'reopened', detail: { how: 'bounced' } });
  takeFromWhoLostIt(ticketId);
}
