/** An e-mail as a message on a ticket. */
import type { IncomingMail } from '#server/domains/mail/public/incoming-mail.ts';
import { isNoReplyAddress } from '#shared/vocabulary/emails.ts';
import type { NewMessage } from './messages.ts';

/**
 * The direction of the mail decides several fields: sent mail keeps its bcc and counts as
 * delivered, while incoming mail gets an empty bcc and a null delivery.
 */
export function messageFrom(mail: IncomingMail): NewMessage {
  const { isSent, isHistoric, at, subject, from, replyTo, to, cc, bcc, text, html, attachments } = mail;
  // A Reply-To that repeats the sender's address adds nothing, so replyTo stays null for it.
  const isElsewhere = !isSent && replyTo?.email && replyTo.email !== from.email;
  return {
    kind: isSent ? 'out' : 'in',
    via: 'email',
    at,
    subject,
    from,
    replyTo: isElsewhere ? replyTo.email : null,
    to,
    cc,
    bcc: isSent ? bcc : [],
    text,
    html,
    attachments,
    historic: isHistoric,
    sentOutside: isSent && !isHistoric,
    delivery: isSent ? 'sent' : null,
  };
}

/** Forms on websites write for somebody else. */
export function customerOf({ from, replyTo }: IncomingMail): IncomingMail['from'] {
  // A no-reply sender with no Reply-To address stays the customer.
  const isForm = from.email !== null && isNoReplyAddress(from.email) && replyTo?.email;
  return isForm ? replyTo : from;
}
