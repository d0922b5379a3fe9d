/** E-mails from the team's mailboxes. */
import { randomUUID } from 'node:crypto';
import { pathOf } from '#server/core/files.ts';
import { atMost } from '#shared/at-most.ts';
import { mailLogin, mailServer } from '../connecting/mail-servers.ts';
import { type AddressedMail, type SmtpOutcome, sendBySmtp } from '../sending/smtp.ts';
import { logoIn } from '../signatures/logo.ts';
import { keepInOutbox } from './outbox.ts';

export type OutgoingEmail = {
  /** Fixed before it is sent: an e-mail that is sent again is still the same one. */
  messageId: string;
  /** Message-IDs of the conversation; what it answers comes last. */
  references: readonly string[];
  from: { name: string; address: string };
  to: readonly string[];
  cc: readonly string[];
  /** Nobody else learns of them. */
  bcc?: readonly string[];
  subject: string;
  text: string;
  html: string;
  files: readonly { id: string; name: string }[];
};

export type Outcome = SmtpOutcome | { delivery: 'dev_outbox' };

/** Some providers refuse a fourth connection of one account. */
const CONNECTIONS = 3;
const lines = new Map<string, ReturnType<typeof atMost>>();

/** `noteTurn` runs once nothing is before it any more: from then on it may arrive. */
export async function sendEmail(
  mailboxId: string,
  email: OutgoingEmail,
  noteTurn = async () => {},
): Promise<Outcome> {
  const mail = asMail(email);
  if (!mailServer(mailboxId, 'smtp')) {
    await noteTurn();
    await keepInOutbox(mail);
    return { delivery: 'dev_outbox' };
  }
  const server = await mailLogin(mailboxId, 'smtp');
  if (!server) return { delivery: 'failed', deliveryError: 'reconnect_to_send' };
  const line = lines.get(mailboxId) ?? atMost(CONNECTIONS);
  lines.set(mailboxId, line);
  return line(async () => {
    await noteTurn();
    return sendBySmtp(server, mail);
  });
}

export const newMessageId = (address: string, name: string = randomUUID()): string =>
  `${name}@${address.split('@').at(-1)}`;

function asMail({ messageId, references, to, cc, bcc = [], files, ...mail }: OutgoingEmail): AddressedMail {
  const logo = logoIn(mail.html);
  const inBrackets = references.map((id) => `<${id}>`);
  return {
    ...mail,
    messageId: `<${messageId}>`,
    inReplyTo: inBrackets.at(-1),
    references: inBrackets,
    to: [...to],
    cc: [...cc],
    bcc: [...bcc],
    attachments: [
      ...files.map(({ id, name }) => ({ filename: name, path: pathOf(id) })),
      ...(logo
        ? [
            {
              cid: logo.cid,
              contentType: logo.type,
              content: logo.content,
              filename: 'logo',
              contentDisposition: 'inline' as const,
            },
          ]
        : []),
    ],
  };
}
