/** Answers that somebody wrote in the mailbox's own e-mail app. */
import { all, get, sql, update } from '#server/core/database.ts';
import { referredMessage, rememberMail } from '#server/domains/mail/public/emails.ts';
import type { IncomingMail } from '#server/domains/mail/public/incoming-mail.ts';
import { changeTicket } from '../ticket/changes.ts';
import { recordTicketEvent } from '../ticket/events.ts';
import { messageFrom } from './mail-message.ts';
import { addMessage } from './messages.ts';

/** Part of a write. */
export function takeOutsideAnswer(mail: IncomingMail): void {
  const ticketId = mail.copyOf ? turnRound(mail.copyOf) : addAnswer(mail);
  if (ticketId && isToCustomer(ticketId, mail)) waitOnCustomer(ticketId, mail.at);
}

function addAnswer(mail: IncomingMail): string | undefined {
  const ticketId = referredMessage(mail.mailbox.id, mail.references)?.ticketId;
  if (ticketId) rememberMail(mail, ticketId, addMessage(ticketId, messageFrom(mail)));
  return ticketId;
}

/** Its writer copied it to the mailbox, so it first came in as if a customer had sent it. */
function turnRound(messageId: string): string | undefined {
  const message = get<{ ticketId: string }>(
    sql`select ticketId from ticketMessages where id = ${messageId}
          and exists (select 1 from ticketMessages as others where others.ticketId = ticketMessages.ticketId
            and others.id <> ticketMessages.id)`,
  );
  // Nobody wrote to us there.
  if (!message) return undefined;
  update('ticketMessages', { kind: 'out', sentOutside: true, delivery: 'sent' }, sql`id = ${messageId}`);
  return message.ticketId;
}

/** Somebody may have passed the e-mail on to a third person. */
function isToCustomer(ticketId: string, { to, cc, bcc }: IncomingMail): boolean {
  const customers = all<{ email: string | null }>(
    sql`select lower(customerEmail) as email from tickets where id = ${ticketId}
        union select lower(coalesce(replyTo, fromEmail)) from ticketMessages
          where ticketId = ${ticketId} and kind = 'in'`,
  );
  return customers.some(({ email }) => email !== null && [...to, ...cc, ...bcc].includes(email));
}

/** Unless the customer has written since, or a colleague has chosen what the ticket is. */
function waitOnCustomer(ticketId: string, sentAt: string): void {
  const isOpen = get(
    sql`select 1 from tickets where id = ${ticketId} and deletedAt is null and status <> 'spam'
          and coalesce(statusChosenAt, '') <= ${sentAt} and not (status = 'waiting' and waitingOn is 'customer')
          and not exists (select 1 from ticketMessages where ticketId = tickets.id and kind = 'in'
            and not historic and not automaticAnswer and at > ${sentAt})`,
  );
  if (!isOpen) return;
  changeTicket(ticketId, { status: 'waiting', waitingOn: 'customer', waitingOnId: null, automatic: false });
  const detail = { to: 'waiting', on: 'customer', how: 'outside' } as const;
  recordTicketEvent(ticketId, { kind: 'status', detail });
}
