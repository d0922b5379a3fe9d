/** Before a mailbox is saved, its servers have to let us in. */
import { Refusal } from '#server/core/refusal.ts';
import { settings } from '#server/core/settings.ts';
import { MAIL_ERROR_TEXTS } from '#shared/vocabulary/mail-errors.ts';
import { type Places, placesNow } from '../reading/places.ts';
import { MailServerError, reasonOf } from './mail-server-error.ts';
import type { MailLogin } from './mail-servers.ts';
import type { MailWay } from './server-from.ts';
import { signInToImap } from './sign-in.ts';

export const takesForwardedMail = (): boolean => settings.channelMail.domain !== '';

/** Answers how far its folders reach by now. */
export async function tryImap(login: MailLogin): Promise<Places> {
  const client = await signInToImap(login);
  try {
    await client.mailboxOpen('INBOX', { readOnly: true }).catch((cause: unknown) => {
      throw new MailServerError('mailbox_missing', { cause });
    });
    return await placesNow(client);
  } finally {
    client.close();
  }
}

/** The person reads why it did not work, and `way` tells which of the servers it was. */
export async function orRefusal<Done>(way: MailWay, trying: Promise<Done>): Promise<Done> {
  try {
    return await trying;
  } catch (error) {
    const reason = reasonOf(error);
    throw new Refusal(422, reason, MAIL_ERROR_TEXTS[reason], [way]);
  }
}
