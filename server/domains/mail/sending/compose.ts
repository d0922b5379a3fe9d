/** Makes an e-mail of what the team writes, as it travels and as it lies in the folder of sent ones. */
import { createTransport } from 'nodemailer';
import { pathOf } from '#server/core/files.ts';
import { logoIn } from '../signatures/logo.ts';
import type { AddressedMail } from './smtp.ts';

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
  /** Nobody typed it, so no machine should answer it. */
  isAutomatic?: boolean;
};

/** `date`: when it is sent. */
export function asMail(email: OutgoingEmail, date: string): AddressedMail {
  const { messageId, references, to, cc, bcc = [], files, isAutomatic = false, ...mail } = email;
  const logo = logoIn(mail.html);
  const inBrackets = references.map((id) => `<${id}>`);
  return {
    ...mail,
    date,
    messageId: `<${messageId}>`,
    inReplyTo: inBrackets.at(-1),
    references: inBrackets,
    to: [...to],
    cc: [...cc],
    bcc: [...bcc],
    ...(isAutomatic && {
      headers: { 'Auto-Submitted': 'auto-replied', 'X-Auto-Response-Suppress': 'All' },
    }),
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

/** The whole of it, blind copies included. */
export async function composed(mail: AddressedMail): Promise<Buffer> {
  const composer = createTransport({ streamTransport: true, buffer: true, newline: 'windows' });
  const { message } = await composer.sendMail(mail);
  return message as Buffer;
}
