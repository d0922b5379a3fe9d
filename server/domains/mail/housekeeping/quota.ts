/** How much room a mailbox has on its mail server, where that tells. */
import type { ImapFlow } from 'imapflow';
import { sql, update, write } from '#server/core/database.ts';
import type { Mailbox } from '#shared/records/mailboxes.ts';

/**
 * Asks the mail server for the storage quota of INBOX, keeps it as JSON with the mailbox, and
 * reads it back with a percentage rounded down.
 */
type Stored = { usedBytes: number; limitBytes: number };

export function quotaFrom(stored: string | null): Mailbox['quota'] {
  if (stored === null) return null;
  const { usedBytes, limitBytes } = JSON.parse(stored) as Stored;
  return { percent: Math.floor((usedBytes / limitBytes) * 100), usedBytes, limitBytes };
}

export async function noteQuota(client: ImapFlow, mailboxId: string): Promise<void> {
  const answer = await client.getQuota('INBOX');
  const { usage: usedBytes, limit: limitBytes } = (answer && answer.storage) || {};
  // A missing figure or a limit of 0 is stored as null, so quotaFrom never divides by zero. A
  // usage of 0 is kept.
  const quota = usedBytes !== undefined && limitBytes ? JSON.stringify({ usedBytes, limitBytes }) : null;
  write(() => update('mailboxes', { quota }, sql`id = ${mailboxId} and quota is not ${quota}`));
}
