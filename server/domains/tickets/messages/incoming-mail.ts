/** Puts the words of an e-mail on their ticket, which may be a new one, and what mail servers report on its message. */
import { fromAreas } from '#server/core/areas.ts';
import { get, sql } from '#server/core/database.ts';
import { seenAlike } from '#server/domains/mail/public/access.ts';
import { keepCode } from '#server/domains/mail/public/codes.ts';
import { referredMessage, rememberMail, reportedMessage } from '#server/domains/mail/public/emails.ts';
import type { IncomingMail } from '#server/domains/mail/public/incoming-mail.ts';
import { ownText } from '#shared/vocabulary/quoted-text.ts';
import { acknowledge } from '../replies/acknowledge.ts';
import { recordDelivery } from '../replies/deliveries.ts';
import type { SortedEmail } from '../sorting/matching.ts';
import { sortNewTicket, sortReply } from '../sorting/sorting.ts';
import { tellOfNewTicket } from '../ticket/new-ticket-news.ts';
import { openTicket } from '../ticket/open-ticket.ts';
import { customerWrote } from './customer-wrote.ts';
import { takeHistoricMail } from './historic-mail.ts';
import { customerOf, messageFrom } from './mail-message.ts';
import { addMessage, type NewMessage } from './messages.ts';
import { takeOutsideAnswer } from './outside-answers.ts';

/** Part of a write. */
export function takeMail(mail: IncomingMail): void {
  const same = sameElsewhere(mail);
  if (same) {
    rememberMail(mail, same.ticketId, same.id);
    // Its writer copied it to a colleague's address, where it came in first.
    if (mail.isSent && same.kind === 'in') takeOutsideAnswer({ ...mail, copyOf: same.id });
  } else if (mail.isHistoric) takeHistoricMail(mail);
  else if (mail.report) markMessage(mail.mailbox, mail.report);
  else if (mail.isSent) takeOutsideAnswer(mail);
  else putOnTicket(mail);
}

type Put = { ticketId: string; id: string };

/**
 * The same e-mail, where it also went to another mailbox of the same people and is on its ticket already. Of ours, whoever answers may
 * have copied that one. A Message-ID alone proves nothing: some senders give all their e-mails the same.
 */
function sameElsewhere(mail: IncomingMail): (Put & { kind: 'in' | 'out' }) | undefined {
  const { mailbox, messageId, from, subject, text, attachments, report } = mail;
  if (!messageId || report) return undefined;
  const ours = seenAlike(mailbox.id);
  const files = JSON.stringify(attachments.map(({ name, size }) => [name, size]));
  return get(
    sql`select ticketMessages.id, ticketId, kind from emails join ticketMessages on ticketMessages.id = ticketMessageId
          join tickets on tickets.id = ticketId join mailboxes as first on first.id = tickets.mailboxId
        where emails.organizationId = ${mailbox.organizationId} and messageId = ${messageId}
          and emails.mailboxId <> ${mailbox.id} and emails.mailboxId ${ours} and tickets.mailboxId ${ours}
          and ((kind = 'out' and lower(first.address) = ${from.email})
            or (fromEmail is ${from.email} and ticketMessages.subject is ${subject} and text = ${text}
              and (select json_group_array(json_array(name, size) order by position) from attachments
                where attachments.messageId = ticketMessages.id) = ${files}))`,
  );
}

type Mailbox = IncomingMail['mailbox'];

function markMessage(mailbox: Mailbox, report: NonNullable<IncomingMail['report']>): void {
  const message = reportedMessage(mailbox, report);
  if (!message) return;
  const { recipients, isComplaint } = report;
  if (isComplaint) recordDelivery(message.id, { delivery: 'complained' });
  const copied = [message.cc, message.bcc].flatMap((list) => JSON.parse(list) as string[]);
  // The server of an address that forwards tells of another one.
  const missed = recipients.filter((recipient) => recipient.missed !== null);
  const main = missed.find(({ address }) => !copied.includes(address));
  if (main) recordDelivery(message.id, { delivery: 'bounced', deliveryError: main.missed });
  else if (missed.length > 0 && message.delivery !== 'bounced') {
    recordDelivery(message.id, { delivery: 'bounced', deliveryError: 'cc_bounced' });
  }
}

function putOnTicket(mail: IncomingMail): void {
  const message = messageFrom(mail);
  const known = ticketOf(mail);
  const { ticketId, id } = known ? continueTicket(known, message, mail) : beginTicket(message, mail);
  rememberMail(mail, ticketId, id);
  keepCode(mail, id);
  for (const [, hear] of fromAreas('customerWrote')) hear(ticketId, mail.isAutomatic);
}

/** Nobody has to answer somebody's holiday. */
function continueTicket(ticketId: string, message: NewMessage, mail: IncomingMail): Put {
  if (mail.isAutomaticAnswer) {
    return { ticketId, id: addMessage(ticketId, { ...message, automaticAnswer: true }) };
  }
  const id = customerWrote(ticketId, message, { byMachine: mail.isAutomatic });
  // Below it may stand our own words.
  sortReply(ticketId, sortedBy(mail, ownText(mail.text)));
  return { ticketId, id };
}

const sortedBy = ({ mailbox, from, subject }: IncomingMail, text: string): SortedEmail => ({
  mailboxId: mailbox.id,
  from: from.email,
  subject: subject ?? '',
  text,
});

function beginTicket(message: NewMessage, mail: IncomingMail): Put {
  const customer = customerOf(mail);
  const ticketId = openTicket(
    {
      organizationId: mail.mailbox.organizationId,
      mailboxId: mail.mailbox.id,
      subject: mail.subject ?? '(no subject)',
      automatic: mail.isAutomatic,
      customerName: customer.name,
      customerEmail: customer.email,
    },
    { from: 'email' },
    {},
    mail.at,
  );
  const id = addMessage(ticketId, message);
  sortNewTicket(ticketId, sortedBy(mail, mail.text));
  tellOfNewTicket(ticketId);
  acknowledge(ticketId, mail);
  return { ticketId, id };
}

/**
 * By what it answers; or by the number in its subject, when its sender is on that ticket already: anybody can write a
 * number.
 */
function ticketOf({ mailbox, references, subject, from }: IncomingMail): string | undefined {
  const answered = referredMessage(mailbox.id, references);
  if (answered) return answered.ticketId;
  const [, number] = /\[#(\d{1,9})\]/.exec(subject ?? '') ?? [];
  if (number === undefined || from.email === null) return undefined;
  return get<{ id: string }>(
    sql`select id from tickets where organizationId = ${mailbox.organizationId} and number = ${Number(number)}
          and mailboxId ${seenAlike(mailbox.id)} and (lower(customerEmail) = ${from.email} or exists
            (select 1 from ticketMessages where ticketId = tickets.id
              and (lower(fromEmail) = ${from.email}
                or exists (select 1 from json_each("to") where lower(value) = ${from.email})
                or exists (select 1 from json_each(cc) where lower(value) = ${from.email}))))`,
  )?.id;
}
