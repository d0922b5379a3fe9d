/**
 * E-mails from before their mailbox was connected: done, with the dates that they had, and nobody hears of them. The
 * newest comes first, so an answer is here before what it answers, and tells to which conversation that belongs.
 */
import { all, anyOf, get, sql, update } from '#server/core/database.ts';
import { referredMessage, rememberMail, ticketsNaming } from '#server/domains/mail/public/emails.ts';
import type { IncomingMail } from '#server/domains/mail/public/incoming-mail.ts';
import { quietly } from '../ticket/changes.ts';
import { openTicket } from '../ticket/open-ticket.ts';
import { customerOf, messageFrom } from './mail-message.ts';
import { addMessage } from './messages.ts';

/** Part of a write. */
export function takeHistoricMail(mail: IncomingMail): void {
  if (mail.report) return;
  quietly(() => {
    const known = conversationOf(mail);
    if (known) beginEarlier(known, mail);
    const ticketId = known ?? openDone(mail);
    rememberMail(mail, ticketId, addMessage(ticketId, messageFrom(mail)));
  });
}

function openDone(mail: IncomingMail): string {
  const { mailbox, subject, isAutomatic, at } = mail;
  const customer = correspondentOf(mail);
  return openTicket(
    {
      organizationId: mailbox.organizationId,
      mailboxId: mailbox.id,
      subject: subject ?? '(no subject)',
      status: 'done',
      automatic: isAutomatic,
      customerName: customer.name,
      customerEmail: customer.email,
    },
    { from: 'email' },
    {},
    at,
  );
}

function correspondentOf(mail: IncomingMail): IncomingMail['from'] {
  return mail.isSent ? { name: null, email: mail.to[0] ?? null } : customerOf(mail);
}

/** What it answers, or what answers it. Two answers to the same e-mail belong together if one person wrote them. */
function conversationOf(mail: IncomingMail): string | undefined {
  const { mailbox, messageId, references } = mail;
  const answered = referredMessage(mailbox.id, references)?.ticketId;
  if (answered) return answered;
  const answers = messageId ? ticketsNaming(mailbox.id, [messageId]) : [];
  const [first] = answers;
  // Many people may have answered one e-mail, each in a conversation of their own.
  return withPeopleOf(mail, answers) ?? first ?? withPeopleOf(mail, ticketsNaming(mailbox.id, references));
}

function withPeopleOf(mail: IncomingMail, ticketIds: readonly string[]): string | undefined {
  const people = mail.isSent ? [...mail.to, ...mail.cc] : [customerOf(mail).email ?? ''];
  return all<{ id: string }>(
    sql`select id from tickets where id in ${anyOf(ticketIds)} and lower(customerEmail) in ${anyOf(people)} limit 1`,
  )[0]?.id;
}

/** A conversation has the subject and the customer of its first e-mail. One that goes on today stays as it is. */
function beginEarlier(ticketId: string, mail: IncomingMail): void {
  const isOlder = get(
    sql`select 1 from tickets where id = ${ticketId} and createdAt > ${mail.at}
          and not exists (select 1 from ticketMessages where ticketId = tickets.id and not historic)`,
  );
  if (!isOlder) return;
  const { name, email } = correspondentOf(mail);
  update(
    'tickets',
    {
      createdAt: mail.at,
      subject: mail.subject ?? undefined,
      ...(email && { customerName: name ?? undefined, customerEmail: email }),
    },
    sql`id = ${ticketId}`,
  );
  update('ticketEvents', { at: mail.at }, sql`ticketId = ${ticketId} and kind = 'created'`);
}
