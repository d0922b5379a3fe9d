/** A call on the message with which it began. */

import { all, anyOf, sql } from '#server/core/database.ts';
import type { MessageCard } from '#server/core/message-card.ts';
import type { CallCard } from '#shared/records/calls.ts';
import { MINUTE_MS } from '#shared/vocabulary/durations.ts';
import type { CallRow } from './calls.ts';

export const callCard: MessageCard<CallCard> = {
  inPlaceOfText: true,
  read: (_, ids) => {
    const calls = all<CallRow>(sql`select * from calls where id in ${anyOf(ids)}`);
    return new Map(calls.map((call) => [call.id, cardOf(call)]));
  },
};

function cardOf({ id, answeredAt, endedAt, reason, talking }: CallRow): CallCard {
  if (endedAt === null) return { id, status: 'live', people: talking, minutes: null };
  if (answeredAt === null && reason !== 'merged') return { id, status: 'missed', people: 0, minutes: null };
  const took = answeredAt === null ? 0 : Date.parse(endedAt) - Date.parse(answeredAt);
  // One that was over at once took a minute too, as on a bill.
  return { id, status: 'ended', people: 0, minutes: Math.max(1, Math.round(took / MINUTE_MS)) };
}
