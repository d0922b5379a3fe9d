/*
 * Lists the unfinished group games of one person, in the form in which other open games are
 * listed. One query picks the ids, by player and by the messages that the person may read. The
 * stored rows and the person's own views are then fetched for those ids and put together one by
 * one. The order of the ids decides the order of the result.
 */
import type { Member } from '#server/core/accounts.ts';
import { all, sql } from '#server/core/database.ts';
import { readableMessages } from '#server/domains/chat/public/access.ts';
import type { StagedGame } from '#server/domains/games/public/open-games.ts';
import { groupGamesFor, storedGames } from '../games.ts';

const MOST_NAMES = 3;

/** The group games in which the person is. There everyone plays at once, so it is never anybody's move. */
export function openGroupGamesOf(member: Member): StagedGame[] {
  const { organizationId, membershipId } = member;
  // The join drops a game without a message, and the latest message comes first. Both lookups
  // below are by id, so this order has to be kept in `ids`.
  const ids = all<{ id: string }>(
    sql`select groupGames.id from groupGames join messages on messages.id = groupGames.id
        where groupGames.organizationId = ${organizationId} and life <> 'finished'
          and exists (select 1 from json_each(players) where value = ${membershipId})
          and ${readableMessages(member)} order by messages.at desc`,
  ).map(({ id }) => id);
  const stored = storedGames(ids);
  const games = groupGamesFor(member, ids);
  return ids.flatMap((messageId) => {
    const [row, game] = [stored.get(messageId), games.get(messageId)];
    // Returning an empty list lets flatMap skip the game without leaving a gap.
    if (!row || !game || row.archived) return [];
    const { kind, name, life, players } = game;
    const others = players.map(({ person }) => person).filter((one) => one.membershipId !== membershipId);
    const { conversationId } = row;
    const open = { conversationId, messageId, kind, name, with: namesOf(others), yourMove: false };
    return { stage: life === 'playing' ? 'playing' : 'open', game: open };
  });
}

/** Fifty people do not fit into a line. */
function namesOf(people: readonly { name: string }[]): string | null {
  if (people.length === 0) return null;
  // Five other people become three names and “ +2”; exactly three get no addition.
  const named = people.slice(0, MOST_NAMES).map(({ name }) => name);
  const more = people.length - named.length;
  return named.join(', ') + (more > 0 ? ` +${more}` : '');
}
