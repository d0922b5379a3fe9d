import { get, sql } from '#server/core/database.ts';
import { namedMembers } from '#server/domains/people/public/members.ts';
import { announceJoin } from '../conversations/joined-notes.ts';

/**
 * Part of a write: a channel tells that somebody has joined the team, and people can greet them there. Nothing happens in
 * one that the whole team cannot read any more.
 */
export function announceInChannel(organizationId: string, channelId: string, membershipId: string): void {
  const isOpen = get(
    sql`select 1 from conversations where id = ${channelId} and organizationId = ${organizationId}
        and kind = 'channel' and not private and not archived`,
  );
  const people = namedMembers(organizationId, [membershipId]);
  if (isOpen && people.length > 0) announceJoin(channelId, { kind: 'team', people, by: null });
}
