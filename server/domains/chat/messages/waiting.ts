import { get, run, sql } from '#server/core/database.ts';
import { emit } from '#server/core/live-events.ts';
import { dropCarriers } from '#server/domains/files/public/carriers.ts';

type Waiting = { id: string; authorId: string };

/**
 * Part of a write: a message does not wait for its time any more. Its files stay where something else carries them, such as
 * the message that it became.
 */
export function stopWaiting({ id, authorId }: Waiting): void {
  dropCarriers([id]);
  run(sql`delete from scheduledMessages where id = ${id}`);
  tellWriter(authorId);
}

/** The message that waits with this text, which its writer may not know when the answer was lost. */
export const waitingWith = (authorId: string, draftKey: string | undefined): Waiting | undefined =>
  get(
    sql`select id, authorId from scheduledMessages where authorId = ${authorId} and draftKey = ${draftKey}`,
  );

export const tellWriter = (membershipId: string): void =>
  emit({ membershipIds: [membershipId] }, { type: 'scheduled' });
