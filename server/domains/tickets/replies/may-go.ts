/**
 * Whether an e-mail that has waited may go now: one rule for replies and new e-mails, whatever they waited for. Hours or months
 * have passed since it was written. Whether a mail server takes it is asked only after that.
 */
import { memberById } from '#server/core/accounts.ts';
import { get, sql } from '#server/core/database.ts';
import type { MailError } from '#shared/records/messages.ts';
import type { TicketStatus } from '#shared/vocabulary/tickets.ts';
import { visibleTickets } from '../public/access.ts';
import type { HoldRow } from './hold-row.ts';

type Waited = Pick<HoldRow, 'ticketId' | 'authorId'> & {
  /** No person wrote it. */
  isAutomatic?: boolean;
};

/** Undefined when its writer could send it now. */
export function whyNotToGo({ ticketId, authorId, isAutomatic = false }: Waited): MailError | undefined {
  const ticket = get<{ deletedAt: string | null; status: TicketStatus; removedAt: string | null }>(
    sql`select deletedAt, tickets.status, removedAt from tickets join mailboxes on mailboxes.id = mailboxId
        where tickets.id = ${ticketId}`,
  );
  if (!ticket || ticket.deletedAt) return 'ticket_deleted';
  if (ticket.status === 'spam') return 'no_address';
  if (ticket.removedAt) return 'mailbox_removed';
  return isAutomatic ? undefined : whyNotTheirs(ticketId, authorId);
}

/** Why somebody cannot answer on the ticket any more; undefined when they can. */
export function whyNotTheirs(
  ticketId: string,
  authorId: string | null,
): 'author_left' | 'author_may_not' | undefined {
  const writer = memberById(authorId);
  if (!writer) return 'author_left';
  const mayAnswer =
    writer.permissions.includes('ticket.work') &&
    get(sql`select 1 from tickets where id = ${ticketId} and ${visibleTickets(writer)}`);
  return mayAnswer ? undefined : 'author_may_not';
}
