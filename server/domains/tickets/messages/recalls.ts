/** No mail system takes an e-mail back. Recalling one marks it for the team, and can tell the customer with another. */
import type { Member } from '#server/core/accounts.ts';
import { now } from '#server/core/clock.ts';
import { get, sql, update } from '#server/core/database.ts';
import { notFound, Refusal } from '#server/core/refusal.ts';
import { withdrawFileLink } from '#server/domains/mail/public/file-links.ts';
import type { TicketMessage } from '#shared/records/messages.ts';
import { AFTER_SENDING } from '#shared/vocabulary/tickets.ts';
import { sendReply } from '../replies/replies.ts';
import { recordTicketEvent } from '../ticket/events.ts';
import { followUpKey } from './messages.ts';

type Row = Pick<TicketMessage, 'kind' | 'via' | 'delivery'> & {
  autoReply: number;
  recalledAt: string | null;
  /** Addresses, as JSON. */
  to: string;
  cc: string;
  status: string;
};

/** Part of a write. The follow-up goes to everyone who got the e-mail, and waits for Undo like any reply. */
export function recallMessage(member: Member, ticketId: string, id: string, followUp: string | null): void {
  const message = get<Row>(
    sql`select ticketMessages.*, status from ticketMessages join tickets on tickets.id = ticketId
        where ticketMessages.id = ${id} and ticketId = ${ticketId}`,
  );
  if (!message) throw notFound('This email is not here any more.');
  if (message.recalledAt) throw new Refusal(409, 'recalled', 'This email was recalled already.');
  const { kind, via, delivery, autoReply, status } = message;
  if (kind === 'in' || via !== 'email' || autoReply || !delivery || delivery === 'failed') {
    throw new Refusal(422, 'invalid', 'This email cannot be recalled.');
  }
  update('ticketMessages', { recalledAt: now(), recalledById: member.membershipId }, sql`id = ${id}`);
  const detail = withdrawFileLink(id) ? { withdrawn: 'link' as const } : {};
  recordTicketEvent(ticketId, { kind: 'recalled', detail }, { actorId: member.membershipId });
  if (!followUp) return;
  const [to, ...others] = JSON.parse(message.to) as string[];
  const cc = [...others, ...(JSON.parse(message.cc) as string[])];
  // Where the ticket stands has nothing to do with it.
  const then = AFTER_SENDING.find((one) => one === status);
  sendReply(member, ticketId, {
    text: followUp,
    to: to?.toLowerCase(),
    cc,
    then,
    clientKey: followUpKey(id),
  });
}
