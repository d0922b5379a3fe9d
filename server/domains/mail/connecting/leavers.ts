import { all, sql, update, whenWritten } from '#server/core/database.ts';
import { readWhatIsNew } from '../reading/imap-connections.ts';

/**
 * Part of the write in which somebody leaves: the mailboxes that they brought are paused, since their mail may be for them
 * alone. What waits for an approval goes on waiting.
 */
export function pauseForLeaver(membershipId: string): void {
  const brought = all<{ id: string }>(
    sql`select id from mailboxes join mailboxRequests on mailboxId = id
        where requestedById = ${membershipId} and removedAt is null and status in ('working', 'failing')`,
  );
  for (const { id } of brought) {
    update('mailboxes', { status: 'paused', lastError: null }, sql`id = ${id}`);
    update('mailboxRequests', { pausedForLeaver: true }, sql`mailboxId = ${id}`);
  }
  whenWritten(readWhatIsNew);
}
