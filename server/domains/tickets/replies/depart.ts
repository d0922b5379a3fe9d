import { randomUUID } from 'node:crypto';
import { now } from '#server/core/clock.ts';
import { get, insert, sql } from '#server/core/database.ts';
import { rememberEmail } from '#server/domains/mail/public/emails.ts';
import { newMessageId } from '#server/domains/mail/public/send-email.ts';
import type { MailBody } from '#shared/vocabulary/signatures.ts';
import type { AfterSending } from '#shared/vocabulary/tickets.ts';
import { addMessage, type NewMessage, seenRow } from '../messages/messages.ts';

type Departure = {
  signature: MailBody;
  fileIds?: readonly string[];
  /** The ticket's status once it has gone. */
  then: AfterSending;
  /** When it was to go. */
  sendAt?: string;
};

/** Part of a write: an e-mail that waits for nothing is a message on its way. `deliver` has to follow. Answers its id. */
export function depart(ticketId: string, message: NewMessage, departure: Departure): string {
  const { signature, fileIds = [], then, sendAt = now() } = departure;
  const ticket = get<{ organizationId: string; mailboxId: string; address: string }>(
    sql`select tickets.organizationId, mailboxId, address from tickets join mailboxes on mailboxes.id = mailboxId
        where tickets.id = ${ticketId}`,
  );
  if (!ticket) throw new Error('Only tickets with a mailbox have e-mails.');
  const { address, ...place } = ticket;
  const messageId = addMessage(ticketId, message);
  rememberEmail({ ...place, messageId: newMessageId(address), ticketMessageId: messageId });
  insert('ticketHolds', {
    id: randomUUID(),
    organizationId: ticket.organizationId,
    ticketId,
    scheduled: false,
    sendAt,
    to: message.to?.[0] ?? '',
    text: message.text,
    signature: signature.text,
    signatureHtml: signature.html,
    fileIds: JSON.stringify(fileIds),
    then,
    authorId: message.authorId,
    at: now(),
    seenRow: seenRow(ticketId),
    messageId,
  });
  return messageId;
}
