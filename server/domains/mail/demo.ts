/*
 * Fills the demo team with two mailboxes that share signature, check time and creation time. The
 * second is limited by `access`, and rows in `mailboxPeople` tell who is let in. The team has to
 * exist first, since its ids are looked up by name.
 */
import { randomUUID } from 'node:crypto';
import { insert } from '#server/core/database.ts';
import { demoTeam, MARLOW_FINCH, minutesAgo, workday } from '#server/core/demo.ts';

/** An address for everyone's customers, and one whose mail only three people see. */
export function writeDemoMailboxes(): void {
  const { organizationId, idOf } = demoTeam(MARLOW_FINCH);
  const mailbox = {
    organizationId,
    signature: '{name}\nMarlow & Finch, heating and plumbing\n01632 960 118',
    lastCheckedAt: minutesAgo(1),
    createdAt: workday(60, '09:00'),
  };
  insert('mailboxes', {
    id: randomUUID(),
    name: 'Service',
    address: 'service@marlowfinch.example',
    lastReceivedAt: minutesAgo(14),
    ...mailbox,
  });
  // Kept in a variable, unlike the first id, because the `mailboxPeople` rows below refer to it.
  const accounts = randomUUID();
  insert('mailboxes', {
    id: accounts,
    name: 'Accounts',
    address: 'accounts@marlowfinch.example',
    access: 'chosen',
    lastReceivedAt: workday(1, '10:05'),
    ...mailbox,
  });
  for (const name of ['Nora', 'Priya', 'Ella']) {
    insert('mailboxPeople', { mailboxId: accounts, membershipId: idOf(name), organizationId });
  }
}
