/** A ticket that begins with an e-mail of the team's. */
import { get, sql } from '#server/core/database.ts';
import { lockEmail } from '#server/domains/mail/public/locked-emails.ts';
import { signatureFor } from '#server/domains/mail/public/signatures.ts';
import { settingsOf } from '#server/domains/settings/public/vavado-settings.ts';
import { chatTextToMail } from '#shared/texts/chat-text-mail.ts';
import type { Priority } from '#shared/vocabulary/tickets.ts';
import { attachmentsFrom } from '../messages/attachments.ts';
import type { NewMessage } from '../messages/messages.ts';
import { depart } from '../replies/depart.ts';
import { type MailButton, markedSubject, withButtons } from '../replies/reply-email.ts';
import { changeTicket } from '../ticket/changes.ts';
import { setCategory, setClient } from '../ticket/edits.ts';
import type { Doer } from '../ticket/events.ts';
import { openTicket } from '../ticket/open-ticket.ts';

export { deliver } from '../replies/delivering.ts';

export type FirstEmail = {
  organizationId: string;
  mailboxId: string;
  authorId: string;
  clientKey: string;
  /** When it was to go. */
  sendAt: string;
  to: readonly string[];
  cc: readonly string[];
  bcc: readonly string[];
  subject: string;
  /** In the markup of chat. */
  text: string;
  fileIds: readonly string[];
  priority: Priority;
  customerName: string | null;
  /** Of the CRM. */
  client?: { id: string; name: string | null; url: string | null } | null;
  categoryId?: string | null;
  /** Links that stand as buttons under the words. */
  buttons?: readonly MailButton[];
  /** Of a protected e-mail: hashed, and for how many days its link works. */
  password: string | null;
  lockedDays: number | null;
};

/**
 * Part of a write: opens the ticket, given to its writer, and lets the message go as a reply that waited would. `deliver`
 * has to follow. Until a mail server has it the ticket needs a reply, and so it stays if none takes it.
 */
export function openWithEmail(email: FirstEmail): { ticketId: string; messageId: string } {
  const { organizationId, mailboxId, authorId, subject, priority, customerName, fileIds, password } = email;
  const writer = get<{ id: string }>(sql`select id from members where id = ${authorId}`);
  const mailbox = get<{ business: string }>(
    sql`select organizations.name as business from mailboxes
          join organizations on organizations.id = organizationId
        where mailboxes.id = ${mailboxId}`,
  );
  if (!mailbox) throw new Error('Mailboxes that were removed stay in the database.');
  const [to = ''] = email.to;
  const customer = { customerName, customerEmail: to };
  const by = { actorId: authorId };
  const ticketId = openTicket(
    { organizationId, mailboxId, subject, priority, assigneeId: writer?.id ?? null, ...customer },
    { from: 'new_email', to: email.to.join(', ') },
    by,
  );
  if (email.categoryId) setCategory(ticketId, email.categoryId, by);
  if (email.client) linkFirst(ticketId, email.client, by);
  const ticket = get<{ number: number }>(sql`select number from tickets where id = ${ticketId}`);
  const number = settingsOf(organizationId).numberInSubject ? ticket?.number : undefined;
  // Later replies repeat the message's subject, so it tells no more than the e-mail may.
  const shown = password === null ? subject : `Confidential email from ${mailbox.business}`;
  const words = withButtons(chatTextToMail(email.text), email.buttons ?? []);
  const message: NewMessage = {
    kind: 'out',
    via: 'email',
    subject: markedSubject(shown, number),
    to: [...email.to],
    cc: [...email.cc],
    bcc: [...email.bcc],
    ...words,
    authorId,
    clientKey: email.clientKey,
    attachments: attachmentsFrom(fileIds),
  };
  const signature = signatureFor(mailboxId, authorId);
  const messageId = depart(ticketId, message, { signature, fileIds, then: 'waiting', sendAt: email.sendAt });
  if (password !== null) lockEmail(messageId, { subject, password, days: email.lockedDays ?? 7 });
  return { ticketId, messageId };
}

/** Without a name, the CRM is asked for it. */
function linkFirst(ticketId: string, { id, name, url }: NonNullable<FirstEmail['client']>, by: Doer): void {
  if (name === null) changeTicket(ticketId, { clientId: id });
  else setClient(ticketId, { id, name, url }, by);
}
