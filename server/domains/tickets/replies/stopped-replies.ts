/**
 * Replies that will not be sent: somebody took them back, or their writer sent them anew in other words. Their requests
 * may still be on the way, or come again because the answer was lost.
 */

import type { Member } from '#server/core/accounts.ts';
import { fromNow, now } from '#server/core/clock.ts';
import { get, insert, run, sql } from '#server/core/database.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';

/** No request is under way for longer. */
const LATEST_REQUEST_MS = 7 * DAY_MS;

type StoppedReply = {
  organizationId: string;
  ticketId: string;
  /** Missing when it had not come yet. */
  holdId?: string;
  stoppedById: string;
  authorId: string | null;
  clientKey: string | null;
};

/** Part of a write. */
export function rememberStopped(reply: StoppedReply): void {
  const { organizationId, ticketId, holdId, stoppedById, authorId, clientKey } = reply;
  run(sql`delete from stoppedReplies where at < ${fromNow(-LATEST_REQUEST_MS)}`);
  insert('stoppedReplies', { organizationId, ticketId, holdId, stoppedById, authorId, clientKey, at: now() });
}

export function hasUndone({ membershipId }: Member, ticketId: string, holdId: string): boolean {
  const undone = sql`ticketId = ${ticketId} and holdId = ${holdId} and stoppedById = ${membershipId}`;
  return get(sql`select 1 from stoppedReplies where ${undone}`) !== undefined;
}

export function isStopped({ membershipId }: Member, ticketId: string, clientKey: string): boolean {
  const stopped = sql`ticketId = ${ticketId} and authorId = ${membershipId} and clientKey = ${clientKey}`;
  return get(sql`select 1 from stoppedReplies where ${stopped}`) !== undefined;
}
