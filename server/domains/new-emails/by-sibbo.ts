/** New e-mails that Sibbo proposes. They wait for Undo like those that people write themselves. */
import type { Member } from '#server/core/accounts.ts';
import { sibboAction } from '#server/core/assistant.ts';
import { get, sql } from '#server/core/database.ts';
import { Refusal } from '#server/core/refusal.ts';
import { visibleMailbox } from '#server/domains/mail/public/access.ts';
import { visibleTicket } from '#server/domains/tickets/public/access.ts';
import { emailStanding } from '#server/domains/tickets/public/email-standing.ts';
import type { ActionPayload } from '#shared/rules/sibbo-actions.ts';
import { emailOfKey, keepAsDraft, keepBack, stop } from './waiting.ts';

type Payload = ActionPayload<'email.new'>;

export const writingEmail = sibboAction('email.new', {
  can: 'ticket.work',
  propose: (member, payload) => {
    const { to, toName, from } = sidesOf(member, payload);
    const { subject, body } = payload;
    return { card: { toName, to, from: from.address, subject, body, invoice: null }, seen: null };
  },
  carryOut: (member, { id, payload, card }) => {
    const { to, from } = sidesOf(member, payload);
    if (to !== card.to || from.address !== card.from) {
      throw new Refusal(409, 'changed', 'It would go to another address now.');
    }
    const { held } = keepBack(
      member,
      {
        mailboxId: from.id,
        to: [to],
        cc: [],
        bcc: [],
        subject: payload.subject,
        text: payload.body,
        fileIds: [],
        priority: 'normal',
        crmClientId: null,
        locked: null,
        clientKey: id,
      },
      null,
    );
    if (!held) throw new Error('A new e-mail always waits.');
    return {
      result: { sendsAt: held.sendAt, email: 'waiting' },
      undo: { until: held.sendAt, before: null },
    };
  },
  undo: (member, { id }) => {
    const email = emailOfKey(member.membershipId, id);
    if (email?.state !== 'waiting') throw new Refusal(409, 'too_late', 'It’s too late to undo that.');
    stop(email);
    keepAsDraft(member, email);
    return { email: 'taken_back', keptAsDraft: true };
  },
  standing: ({ id, membershipId }) => {
    const email = emailOfKey(membershipId, id);
    if (email?.state === 'waiting') return { email: 'waiting' };
    if (email?.state !== 'sent') return { email: 'taken_back' };
    // Its ticket may have been deleted for good.
    return { email: emailStanding(sql`ticketId = ${email.ticketId} and clientKey = ${id}`) ?? 'sent' };
  },
});

/** Who writes to whom. */
function sidesOf(
  member: Member,
  { to, mailboxId, invoiceId }: Payload,
): { to: string; toName: string | null; from: { id: string; address: string } } {
  // Clients and invoices are the CRM's.
  if (to.kind === 'crm_client' || invoiceId !== null)
    throw new Refusal(409, 'not_yet', 'Sibbo can’t do that yet.');
  visibleTicket(to.ticketId, member);
  const ticket = get<{ mailboxId: string | null; name: string | null; email: string | null }>(
    sql`select mailboxId, customerName as name, customerEmail as email from tickets where id = ${to.ticketId}`,
  );
  if (!ticket?.email) throw new Refusal(422, 'invalid', 'This ticket has no address to write to.');
  const from = visibleMailbox(mailboxId ?? ticket.mailboxId ?? '', member);
  return { to: ticket.email.toLowerCase(), toName: ticket.name, from };
}
