import { now } from '#server/core/clock.ts';
import { all, anyOf, type Sql, sql } from '#server/core/database.ts';
import { emit } from '#server/core/live-events.ts';
import type { NewsKind } from '#shared/vocabulary/notifications.ts';

/** Part of a write: what the news of a message asked of these people is done, or nobody asks it any more. */
export const settleNews = (messageId: string, kind: NewsKind, membershipIds: readonly string[]): void =>
  settle(sql`messageId = ${messageId} and kind = ${kind}`, membershipIds);

/** Part of a write: they have read the record that the news told of. */
export const settleRecordNews = (recordId: string, membershipIds: readonly string[]): void =>
  settle(sql`recordId = ${recordId}`, membershipIds);

function settle(which: Sql, membershipIds: readonly string[]): void {
  const told = all<{ id: string }>(
    sql`update notifications set readAt = ${now()}
        where ${which} and readAt is null and membershipId in ${anyOf(membershipIds)} returning membershipId as id`,
  );
  if (told.length > 0) emit({ membershipIds: told.map(({ id }) => id) }, { type: 'notification' });
}
