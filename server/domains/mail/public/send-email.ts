/** E-mails from the team's mailboxes. */
import { randomUUID } from 'node:crypto';
import { now } from '#server/core/clock.ts';
import { note } from '#server/core/no-room.ts';
import { atMost } from '#shared/at-most.ts';
import { mailLogin, mailServer } from '../connecting/mail-servers.ts';
import { queueCopy } from '../housekeeping/work.ts';
import { asMail, type OutgoingEmail } from '../sending/compose.ts';
import { type SmtpOutcome, sendBySmtp } from '../sending/smtp.ts';
import { keepInOutbox } from './outbox.ts';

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
  const sentAt = now();
  const mail = asMail(email, sentAt);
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
    const outcome = await sendBySmtp(server, mail);
    const hasGone = outcome.delivery === 'sent' || outcome.deliveryError === 'cc_bounced';
    // In the folder of sent e-mails, people look for what somebody wrote.
    if (hasGone && !email.isAutomatic) await note(() => queueCopy(mailboxId, { email, sentAt }));
    return outcome;
  });
}

export const newMessageId = (address: string, name: string = randomUUID()): string =>
  `${name}@${address.split('@').at(-1)}`;
