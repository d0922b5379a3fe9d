import { memberById } from '#server/core/accounts.ts';
import { get, run, sql, update } from '#server/core/database.ts';
import { notify } from '#server/core/notify.ts';
import type { Delivery } from '#shared/records/messages.ts';
import { visibleTickets } from '../public/access.ts';
import { tellOfTicket } from '../ticket/changes.ts';
import type { HoldRow } from './hold-row.ts';
import { replyDidNotArrive, replyHasGone } from './reply-effects.ts';

/** What became of an e-mail: the mail server tells at once, delivery reports tell later. */
export type Outcome = { delivery: Delivery; deliveryError?: string | null };

type Sent = { ticketId: string; organizationId: string; authorId: string | null; autoReply: number };

/** Part of a write. */
export function recordDelivery(messageId: string, { delivery, deliveryError = null }: Outcome): void {
  const message = get<Outcome & Sent>(
    sql`select ticketId, organizationId, authorId, autoReply, delivery, deliveryError
        from ticketMessages where id = ${messageId}`,
  );
  // The ticket may have been erased.
  if (!message) return;
  update('ticketMessages', { delivery, deliveryError }, sql`id = ${messageId}`);
  tellOfTicket(message.ticketId);

  const hold = get<HoldRow>(sql`select * from ticketHolds where messageId = ${messageId}`);
  // An automatic reply is nobody's answer.
  if (message.autoReply) {
    if (delivery !== 'failed') run(sql`delete from ticketHolds where messageId = ${messageId}`);
    return;
  }
  if (isMissed({ delivery, deliveryError })) {
    const { organizationId, ticketId, authorId } = message;
    replyDidNotArrive(ticketId, delivery === 'failed');
    // Servers report what they refused at once, and may do so again.
    if (authorId && !isMissed(message)) {
      notify({ organizationId, ...placeFor(authorId, ticketId), to: { bounced: [authorId] } });
    }
  } else if (hold) replyHasGone(message.ticketId, hold);
  // It is kept for another try.
  if (delivery !== 'failed') run(sql`delete from ticketHolds where messageId = ${messageId}`);
}

/** Whoever does not see the ticket any more hears at least from which mailbox it did not go. */
function placeFor(authorId: string, ticketId: string): { ticketId: string } | { mailboxId: string } {
  const reader = memberById(authorId);
  const hidden =
    reader &&
    get<{ mailboxId: string }>(
      sql`select mailboxId from tickets where id = ${ticketId} and not (${visibleTickets(reader)})`,
    );
  return hidden ?? { ticketId };
}

/** Whoever else got a copy is not the one who waits for it. */
const isMissed = ({ delivery, deliveryError }: Outcome): boolean =>
  delivery === 'failed' || (delivery === 'bounced' && deliveryError !== 'cc_bounced');
