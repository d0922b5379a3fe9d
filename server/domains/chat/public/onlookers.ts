/**
 * People who have an open channel on the screen without being in it. Their pages ask for its messages every half minute; in
 * between they hear of new ones like its members.
 */
import { nowInMs } from '#server/core/clock.ts';
import { all, anyOf, sql } from '#server/core/database.ts';
import { membersIn } from './access.ts';

const LOOKS_FOR_MS = 45_000;

/** When each of them last read something, by conversation. */
const looks = new Map<string, Map<string, number>>();

export function noteLook(conversationId: string, membershipId: string): void {
  const here = looks.get(conversationId) ?? new Map<string, number>();
  looks.set(conversationId, here.set(membershipId, nowInMs()));
}

/** Whether the person has had the conversation on the screen just now. */
export const looksAt = (conversationId: string, membershipId: string): boolean =>
  (looks.get(conversationId)?.get(membershipId) ?? 0) >= nowInMs() - LOOKS_FOR_MS;

/** Whose pages hear what is said in a conversation. */
export const hearersOf = (conversationId: string): string[] => [
  ...new Set([...membersIn(conversationId), ...onlookersOf(conversationId)]),
];

function onlookersOf(conversationId: string): string[] {
  const here = looks.get(conversationId);
  if (!here) return [];
  for (const [id, at] of here) if (at < nowInMs() - LOOKS_FOR_MS) here.delete(id);
  if (here.size === 0) looks.delete(conversationId);
  // It may have become private since, or they may have left the team.
  return all<{ id: string }>(
    sql`select members.id from members join conversations on conversations.organizationId = members.organizationId
        where conversations.id = ${conversationId} and kind = 'channel' and not private and not guest
          and members.id in ${anyOf([...here.keys()])}`,
  ).map(({ id }) => id);
}
