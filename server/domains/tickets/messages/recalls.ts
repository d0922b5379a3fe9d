/** No mail system takes an e-mail back. Recalling one marks it for the team, and can tell the customer with another. */
import type { Member } from '#server/core/accounts.ts';
import { now } from '#server/core/clock.ts';
import { sql, update } from '#server/core/database.ts';
import { Refusal } from '#server/core/refusal.ts';
import { withdrawFileLink } from '#server/domains/mail/public/file-links.ts';
import { withdrawLock } from '#server/domains/mail/public/locked-emails.ts';
import { AFTER_SENDING, type TicketStatus } from '#shared/vocabulary/tickets.ts';
import { sendReply } from '../replies/replies.ts';
import { recordTicketEvent } from '../ticket/events.ts';
import { followUpKey, type StoredMessage } from './messages.ts';

/** Part of a write. The follow-up goes to everyone who got the e-mail, and waits for Undo like any reply. */
export function recallMessage(
  member: Member,
  ticket: { id: string; status: TicketStatus },
  message: StoredMessage,
  followUp: string | null,
): void {
  const { id, kind, via, delivery, autoReply } = message;
  if (message.recalledAt) throw new Refusal(409, 'recalled', 'This email was recalled already.');
  if (kind === 'in' || via !== 'email' || autoReply || !delivery || delivery === 'failed') {
    throw new Refusal(422, 'invalid', 'This email cannot be recalled.');
  }
  update('ticketMessages', { recalledAt: now(), recalledById: member.membershipId }, sql`id = ${id}`);
  const hadLink = [withdrawFileLink(id), withdrawLock(id)].includes(true);
  const detail = hadLink ? { withdrawn: 'link' as const } : {};
  recordTicketEvent(ticket.id, { kind: 'recalled', detail }, { actorId: member.membershipId });
  if (!followUp) return;
  const [to, ...others] = JSON.parse(message.to) as string[];
  const cc = [...others, ...(JSON.parse(message.cc) as string[])];
  sendReply(member, ticket.id, {
    text: followUp,
    to: to?.toLowerCase(),
    cc,
    bcc: JSON.parse(message.bcc) as string[],
    then: AFTER_SENDING.find((one) => one === ticket.status),
    keepsStatus: true,
    clientKey: followUpKey(id),
  });
}
