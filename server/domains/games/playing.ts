/** What people do in a game. Each change is part of a write. */
import type { Member } from '#server/core/accounts.ts';
import { sql, update, write } from '#server/core/database.ts';
import { notify } from '#server/core/notify.ts';
import { forbidden, Refusal } from '#server/core/refusal.ts';
import { conversationOf } from '#server/domains/chat/public/conversation.ts';
import { looksAt } from '#server/domains/chat/public/onlookers.ts';
import { needToWriteIn } from '#server/domains/chat/public/post-text.ts';
import { settleNews } from '#server/domains/notifications/public/settle-news.ts';
import { GameRuleError, isDrawTalk, otherPlayer, type Seat } from '#shared/games/game-rules.ts';
import type { ChatGame } from '#shared/records/games.ts';
import { applyRule } from '#shared/rules/form.ts';
import { type GameMoveBody, twoPlayerMoveRules } from '#shared/rules/games.ts';
import {
  changeGame,
  finishGame,
  type Game,
  gameFor,
  playersOf,
  positionOf,
  type StoredGame,
  seatOf,
  storedGame,
} from './games.ts';
import { needReader, postGame } from './inviting.ts';
import { mayMove, type Position, rulesOf } from './kinds.ts';
import { countPlay, needPlayTime } from './public/play-time.ts';

/**
 * These are the same keys as in `can`, so `act` can look up the permission and the handler by one
 * name.
 */
type GameAction = Exclude<keyof ChatGame['can'], 'move'>;

/** Whoever acted on an older state has another look. */
const movedOn = () => new Refusal(409, 'moved_on', 'The game moved on. Have another look.');

/** Answers the game as it is afterwards. */
export const act = (member: Member, messageId: string, action: GameAction): { game: ChatGame } =>
  write(() => {
    const game = storedGame(messageId);
    // The permission is worked out from the game as read inside this write, not from what the
    // person's page showed.
    if (!gameFor(member, game).can[action]) {
      // An outsider is forbidden to touch the game. Joining is what outsiders do, though, so a
      // join that is no longer possible is answered like a player's late action.
      throw seatOf(game, member.membershipId) === null && action !== 'join' ? forbidden() : movedOn();
    }
    actions[action](game, member);
    // Read again, so that the answer holds what the action has stored.
    return { game: gameFor(member, storedGame(messageId)) };
  });

const actions: Record<GameAction, (game: StoredGame, member: Member) => void> = {
  join,
  decline: (game) => finishGame(game, { outcome: 'declined' }),
  cancel: (game) => finishGame(game, { outcome: 'cancelled' }),
  resign: (game, { membershipId }) => resign(game, membershipId),
  rematch,
};

/**
 * The checks go from the person to the game to the move: a seat, an open channel, the right
 * version, the right shape, and last the rules of the kind. A refusal throws before anything is
 * stored.
 */
export const move = (member: Member, messageId: string, body: GameMoveBody): { game: ChatGame } =>
  write(() => {
    const game = storedGame(messageId);
    const seat = seatOf(game, member.membershipId);
    if (seat === null) throw forbidden('You are watching this game.');
    if (game.archived) throw forbidden('This channel is archived.');
    // The sender names the version they saw. Any other than the stored one is refused, so a move
    // is not played on a position its sender did not know.
    if (body.version !== game.version || game.state !== 'playing') throw movedOn();
    // What a move looks like depends on the kind, so it can be checked only after the game is
    // read.
    const given = applyRule<object>(twoPlayerMoveRules[game.kind], body.move);
    if (!given.ok) throw new Refusal(422, 'illegal', 'That move is not allowed.', ['move']);

    const rules = rulesOf(game.kind);
    const before = positionOf(game);
    // `before` is needed again below to see who could move already, so `apply` has to answer a new
    // position and leave the old one as it was.
    const after = allowed(() => rules.apply(before, given.value, seat));
    const result = rules.result(after);
    // Talk about a draw may change the position, but it does not add to the moves.
    const change = {
      position: JSON.stringify(after),
      moveCount: game.moveCount + (isDrawTalk(given.value) ? 0 : 1),
    };
    // Comes after the rules, so a refused move counts no time. There is no `needPlayTime` here,
    // which lets a running game be finished when the day's time is used up.
    countPlay(member);
    // The final position goes along with the result. Nobody is told to move then.
    if (result) finishGame(game, result, change);
    else {
      changeGame(game, change);
      settleNews(game.id, 'game', [member.membershipId]);
      tellWhoseMove(game, member, (its) => mayMove(game.kind, before, its), after);
    }
    return { game: gameFor(member, storedGame(messageId)) };
  });

function allowed(apply: () => Position): Position {
  try {
    return apply();
  } catch (error) {
    // Only a broken game rule becomes a 422 answer. Other errors go on unchanged, so a fault in
    // the code does not pass for an illegal move.
    if (error instanceof GameRuleError) throw new Refusal(422, error.code, error.message, ['move']);
    throw error;
  }
}

/** Who can move now and could not before is told, unless they have the game before them. */
function tellWhoseMove(
  game: StoredGame,
  mover: Member,
  couldMove: (seat: Seat) => boolean,
  now: Position,
): void {
  const { id: messageId, kind, conversationId, organizationId } = game;
  // A seat without a player yields no id. The mover is left out even if the move gives them
  // another turn.
  const waiting = ([0, 1] as const)
    .filter((seat) => mayMove(kind, now, seat) && !couldMove(seat))
    .flatMap((seat) => playersOf(game)[seat] ?? [])
    .filter((id) => id !== mover.membershipId && !looksAt(conversationId, id));
  notify({ organizationId, actorId: mover.membershipId, messageId, to: { game: waiting } });
}

function join(game: StoredGame, member: Member): void {
  needPlayTime(member);
  changeGame(game, { state: 'playing', opponentId: member.membershipId });
  countPlay(member);
  settleNews(game.id, 'game', [member.membershipId]);
  // Before the join nobody could move, so whoever can now is news, apart from the one who joins.
  tellWhoseMove(game, member, () => false, positionOf(game));
}

function resign(game: Game, membershipId: string): void {
  const seat = seatOf(game, membershipId);
  // Without a seat nothing happens; otherwise the other seat wins, whoever was to move.
  if (seat !== null) finishGame(game, { outcome: 'resigned', winner: otherPlayer(seat) });
}

/** Whoever asks second joins the game that the first one asked for. */
function rematch(game: StoredGame, member: Member): void {
  const { kind, conversationId, nextState, rematchId } = game;
  // `join` checks the play time itself, so this way skips the checks for a new invitation.
  if (nextState === 'invited' && rematchId) {
    join(storedGame(rematchId), member);
    return;
  }
  needPlayTime(member);
  needToWriteIn(member, conversationId);
  const { membershipId } = member;
  const conversation = conversationOf(member, conversationId);
  // Null if the game had no second player; the new one is then posted without a named opponent.
  const opponentId = playersOf(game).find((id) => id !== membershipId) ?? null;
  if (opponentId) needReader(member, opponentId, conversation);
  const { organizationId } = game;
  // Whoever asks becomes the host of the next game, even if they were the opponent in this one.
  const next = postGame(conversation, { organizationId, hostId: membershipId, kind, opponentId });
  // This link is what the second asker is led by to the invitation above, instead of posting
  // another.
  update('games', { rematchId: next }, sql`id = ${game.id}`);
  changeGame(game, {});
}

/** Somebody cannot play any more: they have left the team or the conversation, or deleted the message. */
export function leaveGame(game: Game, membershipId: string): void {
  // Leaving a running game gives the other player the win; in any other state it ends as
  // cancelled, without a winner.
  if (game.state === 'playing') resign(game, membershipId);
  else finishGame(game, { outcome: 'cancelled' });
}
