/** The channels of people from outside the company. */
import type { Member } from '#server/core/accounts.ts';
import { get, run, sql } from '#server/core/database.ts';
import { Refusal } from '#server/core/refusal.ts';
import { addMembers } from '../conversations/members.ts';
import { readableConversation } from './access.ts';

/** Which message was the newest in a channel that the person may invite others to. */
export function newestInChannel(member: Member, channelId: string): number {
  const { kind, archived, lastSeq } = readableConversation(channelId, member);
  if (kind === 'channel' && !archived) return lastSeq;
  throw new Refusal(422, 'invalid', 'Guests are invited to channels that are in use.', ['channelIds']);
}

/** Part of a write: everyone on the team reads open channels from their beginning, also who came to them as a guest. */
export function showOpenChannels(membershipId: string): void {
  run(
    sql`update conversationMembers set hiddenSeq = 0
        where membershipId = (select id from members where id = ${membershipId} and not guest) and hiddenSeq > 0
          and conversationId in (select id from conversations where kind = 'channel' and not private)`,
  );
}

/**
 * Part of a write: up to `hiddenSeq` they do not see what was said, and what came since is new to them. Whoever is there
 * already may be shown more of the past, and never less.
 */
export function letGuestIn(channelId: string, membershipId: string, hiddenSeq: number): void {
  const place = sql`conversationId = ${channelId} and membershipId = ${membershipId}`;
  if (get(sql`select 1 from conversationMembers where ${place}`)) {
    run(sql`update conversationMembers set hiddenSeq = min(hiddenSeq, ${hiddenSeq}) where ${place}`);
    return;
  }
  addMembers(channelId, [membershipId]);
  if (hiddenSeq > 0) {
    run(
      sql`update conversationMembers set hiddenSeq = ${hiddenSeq}, lastReadSeq = ${hiddenSeq} where ${place}`,
    );
  }
}
