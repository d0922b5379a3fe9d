/** Somebody asks for a game: it becomes a message. */

import { randomUUID } from 'node:crypto';
import type { Member } from '#server/core/accounts.ts';
import { insert } from '#server/core/database.ts';
import { dueJob, scheduleIn } from '#server/core/jobs.ts';
import { type CardContent, cardPost, type MessageCard } from '#server/core/message-card.ts';
import { forbidden, Refusal } from '#server/core/refusal.ts';
import { addMessage } from '#server/domains/chat/public/add-message.ts';
import { namedMembers, needColleagues } from '#server/domains/people/public/members.ts';
import type { Conversation } from '#shared/records/chat.ts';
import type { ChatGame } from '#shared/records/games.ts';
import { gameMessageRule } from '#shared/rules/games.ts';
import { canRead } from '#shared/vocabulary/chat-readers.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { twoPlayerGames } from '#shared/vocabulary/games.ts';
import { finishGame, type Game, gamesFor, storedGames } from './games.ts';
import { rulesOf } from './kinds.ts';
import { needPlayTime } from './public/play-time.ts';

/** So long somebody may take to join. */
const INVITED_MS = DAY_MS;

export const gameCard: MessageCard<ChatGame> = {
  inPlaceOfText: true,
  read: gamesFor,
  post: cardPost('game', gameMessageRule, (member, { game: { kind, opponentId } }, conversation, id) => {
    if (member.guest) throw forbidden();
    if (conversation.kind === 'ticket') throw noGamesHere('Games are played in channels and conversations.');
    needPlayTime(member);
    const invited = opponentId ?? otherOfTwo(member, conversation);
    if (opponentId) needReader(member, opponentId, conversation);
    const { organizationId, membershipId: hostId } = member;
    const game = addGame(id, { organizationId, hostId, kind, opponentId: invited });
    return { ...game, ...toldTo(invited, conversation) };
  }),
};

/** Where only two people are, there is nobody else to take an invitation. */
function otherOfTwo({ membershipId }: Member, { kind, members }: Conversation): string | null {
  if (kind !== 'direct') return null;
  const other = members.find((one) => one.membershipId !== membershipId);
  if (!other) throw noGamesHere('Nobody else reads your notes to self.');
  if (other.guest) throw noGamesHere('Guests can watch games, and do not play them.');
  return other.membershipId;
}

const noGamesHere = (message: string) => new Refusal(422, 'invalid', message, ['game']);

/** Whoever cannot read the conversation would never see the game. */
export function needReader(
  { organizationId, membershipId }: Member,
  opponentId: string,
  conversation: Conversation,
): void {
  const refuse = (message: string) => new Refusal(422, 'invalid', message, ['game.opponentId']);
  if (opponentId === membershipId) throw refuse('Choose somebody else to play with.');
  needColleagues(organizationId, [opponentId], 'game.opponentId');
  if (canRead(opponentId, conversation)) return;
  const [outside] = namedMembers(organizationId, [opponentId]);
  throw refuse(`${outside?.name} cannot read this conversation, and would never see the game.`);
}

type NewGame = Pick<Game, 'organizationId' | 'hostId' | 'opponentId' | 'kind'> & {
  /** `playing`: both have asked for it. */
  state?: 'invited' | 'playing';
};

/** Part of the write that adds the message with the id. */
export function addGame(id: string, game: NewGame): Pick<CardContent, 'recordId' | 'text'> {
  const { kind, opponentId, state = 'invited' } = game;
  const position = JSON.stringify(rulesOf(kind).initial());
  insert('games', { ...game, id, openInvite: opponentId === null, position });
  if (state === 'invited') scheduleIn(lapse, INVITED_MS, { id });
  return { recordId: id, text: twoPlayerGames[kind].name };
}

/** Whoever is invited by name hears of it. Outside of channels people are told of each message anyway. */
const toldTo = (
  opponentId: string | null,
  { kind }: Pick<Conversation, 'kind'>,
): Pick<CardContent, 'concerns'> =>
  opponentId && kind === 'channel' ? { concerns: { game: [opponentId] } } : {};

/** Part of a write: posts a game in its host's name, and answers the message's id. */
export function postGame(conversation: Pick<Conversation, 'id' | 'kind'>, game: NewGame): string {
  const id = randomUUID();
  const { recordId, text } = addGame(id, game);
  const card = { name: 'game', recordId } as const;
  const isNews = game.state !== 'playing';
  return addMessage(conversation.id, {
    id,
    authorId: game.hostId,
    text,
    card,
    ...(isNews && toldTo(game.opponentId, conversation)),
  });
}

const lapse = dueJob('lapse-game', ({ id }: { id: string }) => {
  const game = storedGames([id]).get(id);
  if (game?.state === 'invited') finishGame(game, { outcome: 'expired' });
});
