/** Who sets up a mailbox. Whether they see its tickets is another matter. */
import type { Member } from '#server/core/accounts.ts';
import { type Sql, sql } from '#server/core/database.ts';
import { ofOrganization, recordOf } from '#server/core/records.ts';
import type { MailboxRow } from '../mailbox-row.ts';

const manages = ({ permissions }: Member): boolean => permissions.includes('varno.manage');

/** Owners and Administrators all of them, everyone else those that they brought. */
const managedBy = (member: Member): Sql =>
  sql`${ofOrganization(member)} and (${manages(member)} or exists (select 1 from mailboxRequests
      where mailboxId = mailboxes.id and requestedById = ${member.membershipId}))`;

export const managedMailbox = recordOf<MailboxRow & { fromSettings: number }>(
  sql`mailboxes`,
  (member) => sql`${managedBy(member)} and removedAt is null`,
  'This mailbox is not here any more.',
);

/** With those that are gone: whoever ended one and never got the answer asks again. */
export const onceManagedMailbox = recordOf<MailboxRow & { fromSettings: number; removedAt: string | null }>(
  sql`mailboxes`,
  managedBy,
  'This mailbox is not here any more.',
);
