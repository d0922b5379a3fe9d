/** Who sets up a mailbox. Whether they see its tickets is another matter. */
import type { Member } from '#server/core/accounts.ts';
import { sql } from '#server/core/database.ts';
import { ofOrganization, recordOf } from '#server/core/records.ts';
import type { MailboxRow } from '../mailbox-row.ts';

const manages = ({ permissions }: Member): boolean => permissions.includes('varno.manage');

/** Owners and Administrators all of them, everyone else those that they brought. */
export const managedMailbox = recordOf<MailboxRow & { fromSettings: number }>(
  sql`mailboxes`,
  (member) => sql`${ofOrganization(member)} and removedAt is null
      and (${manages(member)} or exists (select 1 from mailboxRequests
        where mailboxId = mailboxes.id and requestedById = ${member.membershipId}))`,
  'This mailbox is not here any more.',
);
