/**
 * Takes an e-mail in, real or pretended: what it brings goes into the store, and its words onto its ticket, which may be
 * a new one. Each e-mail is taken once, however often it comes.
 */
import { now } from '#server/core/clock.ts';
import { get, insert, sql, update, write } from '#server/core/database.ts';
import { customerWrote } from '#server/domains/tickets/messages/customer-wrote.ts';
import { addMessage, type NewMessage } from '#server/domains/tickets/messages/messages.ts';
import { recordDelivery } from '#server/domains/tickets/replies/deliveries.ts';
import { openTicket } from '#server/domains/tickets/ticket/open-ticket.ts';
import { isNoReplyAddress } from '#shared/vocabulary/emails.ts';
import { isRemembered, referredMessage, rememberEmail } from '../public/emails.ts';
import type { DeliveryReport } from './delivery-reports.ts';
import { dropFiles, type KeptFiles, keepFiles } from './mail-files.ts';
import { type Mail, mailAsItCame, type Person, readMail } from './read-mail.ts';

export type Receiver = { id: string; organizationId: string; address: string };

/** `at`: when the mail server got it. With `asItCame`, only its first lines are read. */
export async function takeIn(mailbox: Receiver, source: Buffer, at: string, asItCame = false): Promise<void> {
  const mail = await readAnyhow(source, mailbox.address, asItCame);
  if (isTaken(mailbox.id, mail.mark)) return;
  const isForTicket = !mail.report && !isOwnCopy(mailbox, mail);
  const files = isForTicket ? await keepFiles(mailbox.organizationId, mail) : null;
  try {
    write(() => {
      // Another connection may have brought it meanwhile.
      if (isTaken(mailbox.id, mail.mark)) throw new TakenMeanwhile();
      insert('takenMails', { mailboxId: mailbox.id, mark: mail.mark });
      if (mail.report) markMessage(mailbox, mail.report);
      if (files) putOnTicket(mailbox, mail, files, at < now() ? at : now());
    });
  } catch (error) {
    if (files) dropFiles(files);
    if (!(error instanceof TakenMeanwhile)) throw error;
  }
}

class TakenMeanwhile extends Error {}

async function readAnyhow(source: Buffer, address: string, asItCame: boolean): Promise<Mail> {
  if (asItCame) return mailAsItCame(source, address);
  try {
    return await readMail(source, address);
  } catch (error) {
    console.error(`An e-mail could not be read. It is kept as it came. ${error}`);
    return mailAsItCame(source, address);
  }
}

export function isTaken(mailboxId: string, mark: string): boolean {
  return get(sql`select 1 from takenMails where mailboxId = ${mailboxId} and mark = ${mark}`) !== undefined;
}

/** A reply of ours that came back, since somebody copied it to the mailbox. It is on its ticket already. */
const isOwnCopy = ({ id, address }: Receiver, { from, messageId }: Mail) =>
  from.email === address && messageId !== null && isRemembered(id, messageId);

function markMessage(mailbox: Receiver, { messageId, missed, isComplaint }: DeliveryReport): void {
  const message = messageId === null ? undefined : referredMessage(mailbox.id, [messageId]);
  if (message?.kind !== 'out') return;
  if (isComplaint) recordDelivery(message.id, { delivery: 'complained' });
  const copied = JSON.parse(message.cc) as string[];
  // The server of an address that forwards tells of another one.
  const main = missed.find(({ address }) => !copied.includes(address));
  if (main) recordDelivery(message.id, { delivery: 'bounced', deliveryError: main.reason });
  else if (missed.length > 0 && message.delivery !== 'bounced') {
    recordDelivery(message.id, { delivery: 'bounced', deliveryError: 'cc_bounced' });
  }
}

function putOnTicket(mailbox: Receiver, mail: Mail, { attachments, html }: KeptFiles, at: string): void {
  const { subject, from, replyTo, to, cc, text, messageId } = mail;
  const isElsewhere = replyTo?.email && replyTo.email !== from.email;
  const message: NewMessage = {
    kind: 'in',
    via: 'email',
    at,
    subject,
    from,
    replyTo: isElsewhere ? replyTo.email : null,
    to,
    cc,
    text,
    html,
    attachments,
  };
  const ticketId = ticketOf(mailbox, mail);
  const id = ticketId ? continueTicket(ticketId, message, mail) : beginTicket(mailbox, message, mail, at);
  const { id: mailboxId, organizationId } = mailbox;
  if (messageId) rememberEmail({ organizationId, mailboxId, messageId, ticketMessageId: id });
  update(
    'mailboxes',
    { lastReceivedAt: at },
    sql`id = ${mailboxId} and coalesce(lastReceivedAt, '') < ${at}`,
  );
}

/** Nobody has to answer somebody's holiday. */
const continueTicket = (ticketId: string, message: NewMessage, { isAutomatic, isAutomaticAnswer }: Mail) =>
  isAutomaticAnswer
    ? addMessage(ticketId, message)
    : customerWrote(ticketId, message, { byMachine: isAutomatic });

function beginTicket(mailbox: Receiver, message: NewMessage, mail: Mail, at: string): string {
  const customer = customerOf(mail);
  const ticketId = openTicket(
    {
      organizationId: mailbox.organizationId,
      mailboxId: mailbox.id,
      subject: mail.subject ?? '(no subject)',
      automatic: mail.isAutomatic,
      customerName: customer.name,
      customerEmail: customer.email,
    },
    { from: 'email' },
    {},
    at,
  );
  return addMessage(ticketId, message);
}

/** Forms on websites write for somebody else. */
function customerOf({ from, replyTo }: Mail): Person {
  const isForm = from.email !== null && isNoReplyAddress(from.email) && replyTo?.email;
  return isForm ? replyTo : from;
}

/**
 * By what it answers; or by the number in its subject, when its sender is on that ticket already: anybody can write a
 * number.
 */
function ticketOf(mailbox: Receiver, { references, subject, from }: Mail): string | undefined {
  const answered = referredMessage(mailbox.id, references);
  if (answered) return answered.ticketId;
  const [, number] = /\[#(\d{1,9})\]/.exec(subject ?? '') ?? [];
  if (number === undefined || from.email === null) return undefined;
  return get<{ id: string }>(
    sql`select id from tickets where organizationId = ${mailbox.organizationId} and number = ${Number(number)}
          and mailboxId = ${mailbox.id} and (lower(customerEmail) = ${from.email} or exists
            (select 1 from ticketMessages where ticketId = tickets.id
              and (lower(fromEmail) = ${from.email}
                or exists (select 1 from json_each("to") where lower(value) = ${from.email})
                or exists (select 1 from json_each(cc) where lower(value) = ${from.email}))))`,
  )?.id;
}
