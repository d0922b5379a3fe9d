import { now } from '#server/core/clock.ts';
import { all, run, sql, update, whenWritten } from '#server/core/database.ts';
import { emit } from '#server/core/live-events.ts';
import { endConsent } from '#server/domains/consents/public/tokens.ts';
import { readWhatIsNew } from '../reading/imap-connections.ts';

type Removed = { id: string; organizationId: string; consentId: string | null };

const GONE_WITH_IT = [
  sql`mailPasswords`,
  sql`mailPlaces`,
  sql`waitingMails`,
  sql`keptMails`,
  sql`serverWork`,
  sql`olderMail`,
];

/** Part of a write: nothing lets us in there any more. Its tickets stay, and so does who sees them. */
export function removeMailbox({ id, organizationId, consentId }: Removed): void {
  const gone = { removedAt: now(), consentId: null, imap: null, smtp: null, forwardTo: null };
  update('mailboxes', gone, sql`id = ${id}`);
  for (const table of GONE_WITH_IT) {
    run(sql`delete from ${table} where mailboxId = ${id}`);
  }
  if (consentId) endConsent(consentId);
  emit({ organizationId }, { type: 'settings' });
  whenWritten(readWhatIsNew);
}

/** Part of the write in which somebody deletes an organization. */
export function removeMailboxesOf(organizationId: string): void {
  const mailboxes = all<Removed>(
    sql`select id, organizationId, consentId from mailboxes
        where organizationId = ${organizationId} and removedAt is null`,
  );
  mailboxes.forEach(removeMailbox);
}
