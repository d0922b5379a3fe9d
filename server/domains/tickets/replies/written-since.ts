import { all, sql } from '#server/core/database.ts';
import { notify } from '#server/core/notify.ts';
import { hasWrittenAfter } from '../messages/messages.ts';
import type { HoldRow } from './hold-row.ts';

/**
 * Part of a write, before the customer's next message is there: whoever has scheduled a reply hears that it may not fit any more. Of
 * what follows until then they know.
 */
export function remindWriters(ticketId: string): void {
  const holds = all<Pick<HoldRow, 'organizationId' | 'authorId' | 'seenRow'>>(
    sql`select organizationId, authorId, seenRow from ticketHolds
        where ticketId = ${ticketId} and scheduled and messageId is null`,
  );
  const writers = holds.flatMap(({ authorId, seenRow }) =>
    authorId && !hasWrittenAfter(ticketId, seenRow) ? [authorId] : [],
  );
  const [hold] = holds;
  if (hold && writers.length > 0) {
    notify({ organizationId: hold.organizationId, ticketId, to: { reminder: writers } });
  }
}
