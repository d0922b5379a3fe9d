/** E-mails that nobody sent, for development: they go the way of real ones. */
import { randomUUID } from 'node:crypto';
import { createTransport } from 'nodemailer';
import { now } from '#server/core/clock.ts';
import type { DevEmail } from '#shared/rules/mailboxes.ts';
import type { Receiver } from '../public/incoming-mail.ts';
import { takeIn } from './take-in.ts';

/**
 * Gives no place, so nothing is kept about a mail server and the e-mail counts as new mail that
 * came in, not as sent or historic.
 */
export async function takePretendMail(mailbox: Receiver, email: DevEmail): Promise<void> {
  await takeIn(mailbox, await composed(email, mailbox.address), now());
}

async function composed(email: DevEmail, to: string): Promise<Buffer> {
  const { fromEmail, fromName = '', subject, text, html, pictures = [], inReplyTo, automatic } = email;
  // Nothing leaves the machine: this transport hands the finished e-mail back as one buffer, with
  // CRLF line ends.
  const composer = createTransport({ streamTransport: true, buffer: true, newline: 'windows' });
  // The random Message-ID goes into the mark that takeIn compares, so the same pretended e-mail
  // can be taken in again and again.
  const { message } = await composer.sendMail({
    messageId: `<${randomUUID()}@pretend.example>`,
    date: now(),
    from: { name: fromName, address: fromEmail },
    to,
    subject,
    text,
    html,
    inReplyTo,
    references: inReplyTo,
    headers: automatic ? { 'Auto-Submitted': 'auto-generated' } : {},
    attachments: pictures.map(({ cid, pngBase64 }) => ({
      cid,
      filename: `${cid}.png`,
      content: pngBase64,
      encoding: 'base64',
    })),
  });
  return message as Buffer;
}
