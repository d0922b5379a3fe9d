/** E-mails from the team's mailboxes. */
import { randomUUID } from 'node:crypto';
import { pathOf } from '#server/core/files.ts';
import { settings } from '#server/core/settings.ts';
import { atMost } from '#shared/at-most.ts';
import type { MailError } from '#shared/records/messages.ts';
import { reasonOf } from '../connecting/mail-server-error.ts';
import { forgetTokensOf, mailLogin } from '../connecting/mail-servers.ts';
import { graphToken } from '../connecting/provider-mail.ts';
import { appMailServer } from '../sending/app-mail-server.ts';
import { sendByGraph } from '../sending/graph.ts';
import { type AddressedMail, type SmtpOutcome, sendBySmtp } from '../sending/smtp.ts';
import { microsoftWay, type Sender, senderOf, wayOut } from '../sending/ways.ts';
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
  const sender = senderOf(mailboxId);
  const way = sender ? wayOut(sender) : 'none';
  if (!sender || way === 'none') return { delivery: 'failed', deliveryError: 'no_server' };
  const mail = asMail(email);
  if (way === 'dev_outbox') {
    await noteTurn();
    await keepInOutbox(mail);
    return { delivery: 'dev_outbox' };
  }
  const line = lines.get(mailboxId) ?? atMost(CONNECTIONS);
  lines.set(mailboxId, line);
  return line(async () => {
    const send = await (way === 'varno' ? byAppMail(sender) : byOwnServer(mailboxId, sender)).catch(
      (error: unknown) => reasonOf(error),
    );
    if (typeof send === 'string') return { delivery: 'failed', deliveryError: send };
    await noteTurn();
    return send(mail);
  });
}

type Send = (mail: AddressedMail) => Promise<SmtpOutcome>;

/** Over the app's own server, from its address; answers come to the mailbox. */
async function byAppMail({ address }: Sender): Promise<Send> {
  const from = settings.appMail.address;
  return (mail) =>
    sendBySmtp(appMailServer(), {
      ...mail,
      from: { ...(mail.from as OutgoingEmail['from']), address: from },
      replyTo: address,
    });
}

async function byOwnServer(mailboxId: string, sender: Sender): Promise<Send | MailError> {
  const { consentId } = sender;
  const send = consentId && microsoftWay(sender) === 'graph' ? await overGraph(consentId) : await overSmtp(mailboxId);
  if (!send || !consentId) return send ?? 'reconnect_to_send';
  return async (mail) => {
    const outcome = await send(mail);
    if (outcome.delivery !== 'failed' || outcome.deliveryError !== 'auth_failed') return outcome;
    // Its owner has taken the consent back since the token was given.
    forgetTokensOf(mailboxId);
    return { delivery: 'failed', deliveryError: 'reconnect_to_send' };
  };
}

async function overGraph(consentId: string): Promise<Send | undefined> {
  const token = await graphToken(consentId);
  return token === undefined ? undefined : (mail) => sendByGraph(token, mail);
}

async function overSmtp(mailboxId: string): Promise<Send | undefined> {
  const login = await mailLogin(mailboxId, 'smtp');
  return login && ((mail) => sendBySmtp(login, mail));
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
