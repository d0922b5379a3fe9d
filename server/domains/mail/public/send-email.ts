/** E-mails from the team's mailboxes. */
import { randomUUID } from 'node:crypto';
import { now } from '#server/core/clock.ts';
import { note } from '#server/core/no-room.ts';
import { settings } from '#server/core/settings.ts';
import { atMost } from '#shared/at-most.ts';
import type { MailError } from '#shared/records/messages.ts';
import { reasonOf } from '../connecting/mail-server-error.ts';
import {
  forgetTokensOf,
  isPasswordRefused,
  mailLogin,
  notePasswordRefused,
} from '../connecting/mail-servers.ts';
import { graphToken } from '../connecting/provider-mail.ts';
import { queueCopy } from '../housekeeping/work.ts';
import { appMailServer } from '../sending/app-mail-server.ts';
import { asMail, type OutgoingEmail } from '../sending/compose.ts';
import { sendByGraph } from '../sending/graph.ts';
import { type AddressedMail, type SmtpOutcome, sendBySmtp } from '../sending/smtp.ts';
import { microsoftWay, type Sender, senderOf, wayOut } from '../sending/ways.ts';
import { keepInOutbox } from './outbox.ts';

export type Outcome = SmtpOutcome | { delivery: 'dev_outbox' };

/** Some providers refuse a fourth connection of one account. */
const CONNECTIONS = 3;
const lines = new Map<string, ReturnType<typeof atMost>>();
/** Mailboxes whose server put something off: many a server takes one connection at a time. */
const inSingleFile = new Set<string>();

/** `noteTurn` runs once nothing is before it any more: from then on it may arrive. */
export async function sendEmail(
  mailboxId: string,
  email: OutgoingEmail,
  noteTurn = async () => {},
): Promise<Outcome> {
  const sender = senderOf(mailboxId);
  const way = sender ? wayOut(sender) : 'none';
  if (!sender || way === 'none') return { delivery: 'failed', deliveryError: 'no_server' };
  const sentAt = now();
  const mail = asMail(email, sentAt);
  if (way === 'dev_outbox') {
    await noteTurn();
    await keepInOutbox(mail);
    return { delivery: 'dev_outbox' };
  }
  const line = lines.get(mailboxId) ?? atMost(CONNECTIONS);
  lines.set(mailboxId, line);
  return line(async () => {
    const send = await (way === 'varno' ? byAppMail(sender) : byOwnServer(mailboxId, sender, email)).catch(
      (error: unknown) => reasonOf(error),
    );
    if (typeof send === 'string') return { delivery: 'failed', deliveryError: send };
    await noteTurn();
    const outcome = await send(mail);
    if (outcome.delivery === 'failed' && outcome.isForLater && !inSingleFile.has(mailboxId)) {
      inSingleFile.add(mailboxId);
      lines.set(mailboxId, atMost(1));
    }
    const hasGone = outcome.delivery === 'sent' || outcome.deliveryError === 'cc_bounced';
    // In the folder of sent e-mails, people look for what somebody wrote.
    if (hasGone && !email.isAutomatic) await note(() => queueCopy(mailboxId, { email, sentAt }));
    return outcome;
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

async function byOwnServer(
  mailboxId: string,
  sender: Sender,
  { isAutomatic }: OutgoingEmail,
): Promise<Send | MailError> {
  // Whoever wrote an answer may try as often as they like.
  if (isAutomatic && isPasswordRefused(mailboxId, 'smtp')) return 'auth_failed';
  const { consentId } = sender;
  const send =
    consentId && microsoftWay(sender) === 'graph' ? await overGraph(consentId) : await overSmtp(mailboxId);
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
  if (!login) return undefined;
  return async (mail) => {
    const outcome = await sendBySmtp(login, mail);
    if ('password' in login && outcome.delivery === 'failed' && outcome.deliveryError === 'auth_failed') {
      notePasswordRefused(mailboxId, 'smtp', login.password);
    }
    return outcome;
  };
}

export const newMessageId = (address: string, name: string = randomUUID()): string =>
  `${name}@${address.split('@').at(-1)}`;
