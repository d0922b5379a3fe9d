/*
 * Turns a mailbox's housekeeping settings into one translated line: what happens to an email after
 * intake, what deleting a ticket does on the server, and the work still waiting, which is left out
 * at zero.
 */
import type { MailboxHousekeeping } from '#shared/records/mailboxes.ts';
import { type AfterIntake, MAIL_FOLDER_NAME } from '#shared/vocabulary/mailboxes.ts';
import { type Word, wordKey } from '#shared/words.ts';
import { formatNumber } from '#web/foundation/format.ts';
import { translate } from '#web/foundation/words.ts';

const afterIntakeWords: Record<AfterIntake, Word> = {
  leave: wordKey('Left as it is'),
  seen: wordKey('Marked as read'),
  move: wordKey('Marked as read and moved to “{folder}”'),
};

/** What happens on the mail server, in one line. */
export function housekeepingSummary(housekeeping: MailboxHousekeeping): string {
  const { afterIntake, pending } = housekeeping;
  return translate('{first}. {del}.{pending}', {
    first: translate(afterIntakeWords[afterIntake], { folder: MAIL_FOLDER_NAME }),
    del: deletionText(housekeeping),
    pending: pending > 0 ? translate(' · {n} to do', { n: formatNumber(pending) }) : '',
  });
}

function deletionText({ serverDelete, serverDeleteDays: days }: MailboxHousekeeping): string {
  if (serverDelete === 'keep') return translate('Deleting a ticket here keeps the email on the server');
  if (serverDelete === 'ask') {
    return translate('Deleting a ticket here: you will be asked whether to delete on the server too');
  }
  // 'keep' and 'ask' have returned by now, so the number of days matters for the remaining choices
  // alone: 0 reads "right away", 15 reads "after 15 days".
  const when = days === 0 ? translate('right away') : translate('after {days} days', { days });
  return translate('Deleting a ticket here deletes the email on the server {when}', { when });
}
