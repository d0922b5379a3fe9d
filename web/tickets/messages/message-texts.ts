/** What became of an e-mail, in words. */
import type { BounceReason, TicketMessage } from '#shared/records/messages.ts';
import { type Word, wordKey } from '#shared/words.ts';
import { agoText, formatDate } from '#web/foundation/format.ts';
import { translate } from '#web/foundation/words.ts';

/**
 * Keyed by reason. The satisfies clause makes the type check fail if a BounceReason has no
 * sentence, while as const keeps the exact keys that isKnown narrows to. The entries are word
 * keys, turned into the reader's language when bounceReasonText is called.
 */
const BOUNCE_REASONS = {
  no_such_address: wordKey(
    'The customer’s mail server says this address does not exist. Check it with the customer another way.',
  ),
  suppressed: wordKey(
    'This address bounced before, so the reply was not sent to it again. Check it with the customer another way.',
  ),
  mailbox_full: wordKey('The customer’s mailbox is full. Try again later.'),
  too_large: wordKey('The customer’s mail server refused it as too large. Send smaller attachments.'),
  content_rejected: wordKey('The customer’s mail server refused its content or an attachment.'),
  temporary: wordKey(
    'The customer’s mail server did not take it, even after several tries. Try again later.',
  ),
  rejected: wordKey('The customer’s mail server refused it.'),
  cc_bounced: wordKey('The customer got it, but a copy to a Cc address could not be delivered.'),
} as const satisfies Record<BounceReason, Word>;

/**
 * Asks for an own key, so a reason such as "toString", which plain objects inherit, does not count
 * as known.
 */
const isKnown = (reason: string): reason is keyof typeof BOUNCE_REASONS =>
  Object.hasOwn(BOUNCE_REASONS, reason);

/** Newer servers may know more reasons. */
export function bounceReasonText(reason: string | null): string {
  // Null, an empty reason and a reason missing from the table all read as "rejected", the sentence
  // that claims least. For example, "greylisted" gives "The customer's mail server refused it."
  return translate(BOUNCE_REASONS[reason && isKnown(reason) ? reason : 'rejected']);
}

/** Of the link that leads to a password-protected e-mail. */
export function secureLinkStateText({
  state,
  expiresAt,
  openedAt,
}: NonNullable<TicketMessage['locked']>): string {
  switch (state) {
    case 'withdrawn':
      return translate('Withdrawn: the link no longer works.');
    case 'waiting':
      return translate('Not opened yet. The link works until {date}.', { date: formatDate(expiresAt) });
    case 'opened':
      // The time of opening may be missing; the sentence then reads "Opened by the customer."
      // instead of giving a time.
      return translate('Opened {when}.', {
        when: openedAt ? agoText(openedAt) : translate('by the customer'),
      });
    case 'expired':
      return translate('The link expired on {date}. Send it again if they still need it.', {
        date: formatDate(expiresAt),
      });
    // Takes whatever state is not named above, so a state added to the type needs its own case or
    // it is told as too many wrong passwords.
    default:
      return translate('Locked after too many wrong passwords. Send it again if they still need it.');
  }
}

/** Of the link that an e-mail carries in place of its files. */
export function fileLinkText({ state, expiresAt }: NonNullable<TicketMessage['fileLink']>): string {
  if (state === 'expired') {
    return translate('Sent as a download link. The link has expired; the files are still here.');
  }
  if (state === 'withdrawn') {
    return translate('Sent as a download link. The link stopped working when the email was recalled.');
  }
  // Any state but the two above counts as a working link, and this is the one sentence here that
  // shows the date.
  return translate('Sent as a download link, not as attachments. The link works until {date}.', {
    date: formatDate(expiresAt),
  });
}
