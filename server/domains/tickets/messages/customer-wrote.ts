import { get, sql } from '#server/core/database.ts';
import type { TicketStatus } from '#shared/vocabulary/tickets.ts';
import { remindWriters } from '../replies/written-since.ts';
import { changeTicket } from '../ticket/changes.ts';
import { restoreTicket } from '../ticket/deleted.ts';
import { takeFromWhoLostIt } from '../ticket/edits.ts';
import { recordTicketEvent } from '../ticket/events.ts';
import { wakeTicket } from '../ticket/snooze.ts';
import { addMessage, type NewMessage } from './messages.ts';

/**
 * Part of a write: the next message of a ticket's customer, which brings the ticket back to the team wherever it was put
 * away. Only what was marked as spam stays there. Answers the message's id.
 */
export function customerWrote(
  ticketId: string,
  message: NewMessage,
  { byMachine = false, how }: { byMachine?: boolean; how?: 'live_chat' | 'product' } = {},
): string {
  remindWriters(ticketId);
  const messageId = addMessage(ticketId, message);
  restoreTicket(ticketId, {});
  wakeTicket(ticketId, 'customer');
  const ticket = get<{ status: TicketStatus; automatic: number }>(
    sql`select status, automatic from tickets where id = ${ticketId}`,
  );
  if (ticket?.automatic && !byMachine) changeTicket(ticketId, { automatic: false });
  if (ticket?.status === 'waiting' || ticket?.status === 'done') {
    changeTicket(ticketId, { status: 'needs_reply', waitingOn: null, waitingOnId: null });
    recordTicketEvent(ticketId, { kind: 'reopened', detail: { how } });
    takeFromWhoLostIt(ticketId);
  }
  return messageId;
}
