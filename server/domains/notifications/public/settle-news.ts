import { now } from '#server/core/clock.ts';
import { all, anyOf, sql } from '#server/core/database.ts';
import { emit } from '#server/core/live-events.ts';
import type { NewsKind } from '#shared/vocabulary/notifications.ts';

/** Part of a write: what the news of a message asked of these people is done, or nobody asks it any more. */
export function settleNews(messageId: string, kind: NewsKind, membershipIds: readonly string[]): void {
  const told = all<{ id: string }>(
    sql`update notifications set readAt = ${now()}
        where messageId = ${messageId} and kind = ${kind} and readAt is null and membershipId in ${anyOf(membershipIds)}
        returning membershipId as id`,
  );
  if (told.length > 0) emit({ membershipIds: told.map(({ id }) => id) }, { type: 'notification' });
}
