/** Somebody invites everyone in a conversation: a game becomes a message. */
import type { Member } from '#server/core/accounts.ts';
import { nowInMs } from '#server/core/clock.ts';
import { insert } from '#server/core/database.ts';
import { cardPost, type MessageCard } from '#server/core/message-card.ts';
import { forbidden, Refusal } from '#server/core/refusal.ts';
import { needPlayTime } from '#server/domains/games/public/play-time.ts';
import type { Conversation } from '#shared/records/chat.ts';
import type { GroupGame } from '#shared/records/group-games.ts';
import { type GroupGameInvitation, groupGameMessageRule } from '#shared/rules/games.ts';
import { groupGames } from '#shared/vocabulary/games.ts';
import { hasOwnQuestions, NO_OWN_QUESTIONS } from './channel/trivia-questions.ts';
import { groupGamesFor } from './games.ts';
import { rulesOf } from './kinds.ts';
import { beginGame, expireLater } from './playing.ts';

export const groupGameCard: MessageCard<GroupGame> = {
  inPlaceOfText: true,
  read: groupGamesFor,
  post: cardPost('groupGame', groupGameMessageRule, (member, { groupGame }, conversation, id) => {
    // Every check throws before addGroupGame runs, so a refused invitation leaves no row in
    // groupGames.
    if (member.guest) throw forbidden();
    needPlayTime(member);
    needCompany(groupGame, conversation);
    if (groupGame.options.set === 'vavado' && !hasOwnQuestions(member.organizationId)) {
      throw refused(NO_OWN_QUESTIONS, 'options.set');
    }
    // The game is stored under the id of its message. The list of open games joins the two tables
    // on that shared id, so a game with an id of its own would not be found there.
    return { recordId: addGroupGame(id, member, groupGame), text: groupGames[groupGame.kind].name };
  }),
};

/**
 * The field gets its prefix here: 'options.set' is reported as 'groupGame.options.set'.
 */
const refused = (message: string, field: string) =>
  new Refusal(422, 'invalid', message, [`groupGame.${field}`]);

/** Nobody waits for players who cannot come. Everybody on the team finds an open channel. */
function needCompany({ kind }: GroupGameInvitation, conversation: Conversation): void {
  if (conversation.kind === 'ticket')
    throw refused('Games are played in channels and conversations.', 'kind');
  // A private channel does not return here: its members are counted like those of a conversation.
  if (conversation.kind === 'channel' && !conversation.private) return;
  // Guests do not count towards the minimum. Where a kind needs two, one colleague and three
  // guests come to one, and the game is refused.
  const colleagues = conversation.members.filter(({ guest }) => !guest);
  const { min, name } = groupGames[kind];
  if (colleagues.length < min) throw refused(`${name} needs ${min} players, and fewer are here.`, 'kind');
}

/** Part of the write that adds the message with the id. A break begins at once: whoever comes later joins it. */
export function addGroupGame(
  id: string,
  { organizationId, membershipId }: Pick<Member, 'organizationId' | 'membershipId'>,
  { kind, options }: GroupGameInvitation,
): string {
  // Options and players are stored as JSON text. The host is the first player, so the game shows
  // up among their open games from the start.
  insert('groupGames', {
    id,
    organizationId,
    kind,
    options: JSON.stringify(options),
    hostId: membershipId,
    players: JSON.stringify([membershipId]),
  });
  // The host alone is enough to begin a break. A game of any other kind is handed to expireLater
  // with its id.
  if (kind === 'break') {
    beginGame({ id, organizationId, kind, options, players: [membershipId], version: 0 }, nowInMs());
  } else expireLater(id);
  // Not every kind has something to prepare: the rules of Number Place and Cage Sums, for example,
  // leave it out.
  rulesOf(kind).prepare?.();
  return id;
}
