/** The “we got your email” reply of a mailbox, and who gets it. */

import { fromNow, now } from '#server/core/clock.ts';
import { get, run, sql, update } from '#server/core/database.ts';
import { settingsOf, timezoneOf } from '#server/domains/settings/public/vavado-settings.ts';
import type { Mailbox } from '#shared/records/mailboxes.ts';
import type { MailboxChanges } from '#shared/rules/mailboxes.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { isNoReplyAddress } from '#shared/vocabulary/emails.ts';
import type { MailBody } from '#shared/vocabulary/signatures.ts';
import { isWithinHours } from '#shared/vocabulary/vavado-hours.ts';
import type { Receiver } from './incoming-mail.ts';
import { mailboxSignature } from './signatures.ts';

const NONE: Mailbox['acknowledgement'] = { enabled: false, text: null, outOfHoursText: null };

/** `stored`: as the mailbox has it. */
export const acknowledgementFrom = (stored: string | null): Mailbox['acknowledgement'] =>
  stored === null ? NONE : (JSON.parse(stored) as Mailbox['acknowledgement']);

/** Part of a write. */
export function changeAcknowledgement(
  mailboxId: string,
  acknowledgement: NonNullable<MailboxChanges['acknowledgement']>,
): void {
  update('mailboxes', { acknowledgement: JSON.stringify(acknowledgement) }, sql`id = ${mailboxId}`);
}

type AutomaticReply = { text: string; signature: MailBody; isOutOfHours: boolean };

/**
 * Part of the write that takes in the first e-mail of somebody's conversation, which came `at` that time. Two machines
 * that answer each other would never end, so each address gets one a day at most.
 */
export function automaticReplyTo(
  { id, organizationId }: Receiver,
  address: string,
  at: string,
): AutomaticReply | undefined {
  const mailbox = get<{ name: string; acknowledgement: string | null }>(
    sql`select name, acknowledgement from mailboxes where id = ${id}`,
  );
  const { enabled, text, outOfHoursText } = acknowledgementFrom(mailbox?.acknowledgement ?? null);
  const aDayAgo = fromNow(-DAY_MS);
  // What was read in late, after a pause perhaps, needs a person and no machine.
  if (!mailbox || !enabled || text === null || at < aDayAgo || isNoReplyAddress(address)) return undefined;
  const to = address.toLowerCase();
  const isOurs = sql`select 1 from mailboxes
      where organizationId = ${organizationId} and address = ${to} and status <> 'pending_approval'`;
  const isAnswered = sql`select 1 from acknowledged where mailboxId = ${id} and address = ${to} and at > ${aDayAgo}`;
  if (get(isOurs) || get(isAnswered)) return undefined;
  run(
    sql`insert into acknowledged values (${id}, ${to}, ${now()}) on conflict do update set at = excluded.at`,
  );
  const { hours } = settingsOf(organizationId);
  const isOpen = !hours || isWithinHours(hours, timezoneOf(organizationId), new Date(now()));
  const isOutOfHours = !isOpen && outOfHoursText !== null;
  return {
    text: isOutOfHours ? outOfHoursText : text,
    signature: mailboxSignature(id, mailbox.name),
    isOutOfHours,
  };
}
