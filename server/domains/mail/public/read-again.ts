/*
 * Refuses a paused mailbox with 409, and otherwise waits for an immediate check, whose failure
 * becomes a 502 refusal.
 */
import { Refusal } from '#server/core/refusal.ts';
import { MAIL_ERROR_TEXTS } from '#shared/vocabulary/mail-errors.ts';
import { reasonOf } from '../connecting/mail-server-error.ts';
import { checkNow } from '../reading/imap-connections.ts';

/** Takes in at once whatever has come to the mailbox. */
export async function readAgain({ id, status }: { id: string; status: string }): Promise<void> {
  if (status === 'paused') throw new Refusal(409, 'paused', 'This mailbox is paused. Resume it first.');
  try {
    await checkNow(id);
  } catch (error) {
    // The reason is both the refusal's code and the key to its text in MAIL_ERROR_TEXTS.
    const reason = reasonOf(error);
    throw new Refusal(502, reason, MAIL_ERROR_TEXTS[reason]);
  }
}
