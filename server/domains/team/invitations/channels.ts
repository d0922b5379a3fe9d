/** The channels to which a guest is invited. */
import { all, anyOf, sql } from '#server/core/database.ts';

export const channelsOf = (invitationId: string): string[] =>
  all<{ id: string }>(
    sql`select conversationId as id from invitedChannels where invitationId = ${invitationId}`,
  ).map(({ id }) => id);

/**
 * The names come in alphabetical order, not in the order of the ids. An id without a conversation
 * adds no name, and a repeated id adds one.
 */
export const channelNames = (channelIds: readonly string[]): string[] =>
  all<{ name: string }>(
    sql`select name from conversations where id in ${anyOf(channelIds)} order by name`,
  ).map(({ name }) => name);
