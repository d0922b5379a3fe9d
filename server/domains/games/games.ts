/** Games as they are stored, and as each viewer gets them. */
import type { Member } from '#server/core/accounts.ts';
import { now } from '#server/core/clock.ts';
import { all, anyOf, get, sql, update } from '#server/core/database.ts';
import { notFound } from '#server/core/refusal.ts';
import { tellOfCard } from '#server/domains/chat/public/cards.ts';
import { settleNews } from '#server/domains/notifications/public/settle-news.ts';
import type { RulesResult, Seat } from '#shared/games/game-rules.ts';
import type { ChatGame, GameOutcome } from '#shared/records/games.ts';
import { type TwoPlayerKind, twoPlayerGames } from '#shared/vocabulary/games.ts';
import { mayMove, type Position, rulesOf } from './kinds.ts';
import { countResult } from './standings/count-result.ts';

/**
 * A row of `games`. Its id is also the id of the chat message that shows it.
 */
export type Game = {
  id: string;
  organizationId: string;
  kind: TwoPlayerKind;
  hostId: string;
  opponentId: string | null;
  /**
   * 1 or 0, as SQLite keeps it: 1 when no opponent was named.
   */
  openInvite: number;
  state: ChatGame['state'];
  /**
   * JSON whose shape depends on `kind`; just the rules of that kind can read it.
   */
  position: string;
  moveCount: number;
  /**
   * Goes up by one with every change, also with those that are not moves, so it tells a stale
   * request from a current one.
   */
  version: number;
  outcome: GameOutcome | null;
  winner: Seat | null;
  reason: RulesResult['reason'] | null;
  rematchId: string | null;
};

/** With what viewers see of the people and the place. */
export type StoredGame = Game & {
  conversationId: string;
  archived: number;
  hostName: string;
  opponentName: string | null;
  /** Somebody who played has left the team. */
  hasLeft: number;
  /**
   * These three describe the rematch that `rematchId` points to and are null when there is none.
   */
  nextState: Game['state'] | null;
  nextOutcome: Game['outcome'];
  nextOpponentId: string | null;
};

/** Those whose message is there, by their ids. */
export function storedGames(ids: readonly string[]): Map<string, StoredGame> {
  // The opponent and the rematch are joined from the left, as an invitation may have neither. Ids
  // of deleted messages simply do not come back.
  const rows = all<StoredGame>(
    sql`select games.*, conversationId, archived, hosts.displayName as hostName,
          opponents.displayName as opponentName,
          host.leftAt is not null or opponent.leftAt is not null as hasLeft,
          next.state as nextState, next.outcome as nextOutcome, next.opponentId as nextOpponentId
        from games join messages on messages.id = games.id join conversations on conversations.id = conversationId
          join memberships as host on host.id = games.hostId join users as hosts on hosts.id = host.userId
          left join memberships as opponent on opponent.id = games.opponentId
          left join users as opponents on opponents.id = opponent.userId
          left join games as next on next.id = games.rematchId
        where games.id in ${anyOf(ids)} and deletedAt is null`,
  );
  return new Map(rows.map((row) => [row.id, row]));
}

/**
 * For a single game that has to be there: a deleted message is answered as not found.
 */
export function storedGame(messageId: string): StoredGame {
  const game = storedGames([messageId]).get(messageId);
  if (!game) throw notFound('This game is not here any more.');
  return game;
}

/**
 * The host has seat 0 and the opponent 1; null means watching. While nobody has joined,
 * `opponentId` is null and matches no one.
 */
export function seatOf({ hostId, opponentId }: Game, membershipId: string): Seat | null {
  if (membershipId === hostId) return 0;
  return membershipId === opponentId ? 1 : null;
}

export const playersOf = ({ hostId, opponentId }: Game): string[] => [
  hostId,
  ...(opponentId ? [opponentId] : []),
];

export const positionOf = ({ position }: Game): Position => JSON.parse(position) as Position;

/**
 * Endings without a game behind them: they do not count in the standings, offer no rematch, and do
 * not stand in the way of another one.
 */
const UNPLAYED: readonly (GameOutcome | null)[] = ['expired', 'cancelled', 'declined'];

/** Where a rematch was declined, say, there can be another one. One that waits for the person is joined by asking for it. */
const mayAskForRematch = ({ nextState, nextOutcome, nextOpponentId }: StoredGame, { membershipId }: Member) =>
  nextState === null ||
  UNPLAYED.includes(nextOutcome) ||
  (nextState === 'invited' && nextOpponentId === membershipId);

/**
 * The one place where a stored game becomes what a person may see. The position itself stays here;
 * the board goes through the view of the rules for the viewer's seat, which leaves out secrets.
 */
export function gameFor(viewer: Member, row: StoredGame): ChatGame {
  const { kind, state, outcome, winner, reason, version, moveCount } = row;
  const me = seatOf(row, viewer.membershipId);
  const position = positionOf(row);
  const rules = rulesOf(kind);
  // In an archived conversation, and for guests, nothing can be done, so every entry of `can`
  // starts from this.
  const isOpen = row.archived === 0 && !viewer.guest;
  const isInvited = isOpen && state === 'invited';
  const plays = isOpen && state === 'playing' && me !== null;
  const openInvite = row.openInvite === 1;
  return {
    kind,
    name: twoPlayerGames[kind].name,
    state,
    host: { name: row.hostName },
    opponent: row.opponentName === null ? null : { name: row.opponentName },
    openInvite,
    me,
    toMove: state === 'playing' ? rules.toMove(position) : null,
    moveCount,
    version,
    board: rules.view(position, me),
    result: outcome && { outcome, winner, reason },
    can: {
      move: plays && mayMove(kind, position, me),
      join: isInvited && me !== 0 && (openInvite || me === 1),
      decline: isInvited && me === 1,
      cancel: isInvited && me === 0,
      resign: plays,
      rematch:
        isOpen &&
        state === 'finished' &&
        me !== null &&
        row.hasLeft === 0 &&
        !UNPLAYED.includes(outcome) &&
        mayAskForRematch(row, viewer),
    },
    // Its kind and its board belong together: both come from the same rules.
  } as ChatGame;
}

export const gamesFor = (viewer: Member, ids: readonly string[]): Map<string, ChatGame> =>
  new Map([...storedGames(ids)].map(([id, row]) => [id, gameFor(viewer, row)]));

/**
 * `version` and the ending are left out on purpose: `changeGame` counts the version itself and
 * `finishGame` writes the outcome.
 */
type Change = Partial<Pick<Game, 'state' | 'opponentId' | 'position' | 'moveCount'>>;

/** Part of a write. */
export function changeGame(game: Game, change: Change): void {
  // The new version is counted from the game handed in, so that has to be the row as it stands in
  // this write. An older one would set the version back to a number already used.
  const { id, version } = game;
  update('games', { ...change, version: version + 1 }, sql`id = ${id}`);
  // Taken after the change, so that somebody who has just joined is told too.
  const players = playersOf({ ...game, ...change });
  tellOfCard({ name: 'game', recordId: id }, players);
  // Where it is a rematch, the game before offers one, or does not any more.
  const earlier = change.state && get<{ id: string }>(sql`select id from games where rematchId = ${id}`);
  // The card of the earlier game shows whether a rematch can be asked for, and that depends on the
  // state of this one.
  if (earlier) tellOfCard({ name: 'game', recordId: earlier.id }, players);
}

type Ending = { outcome: GameOutcome; winner?: Seat | null; reason?: RulesResult['reason'] };

/** Part of a write: no further move follows. `change`: what the last one changed. */
export function finishGame(game: Game, { outcome, winner, reason }: Ending, change: Change = {}): void {
  update('games', { outcome, winner, reason, finishedAt: now() }, sql`id = ${game.id}`);
  // A draw arrives without a winner and is counted as null.
  if (!UNPLAYED.includes(outcome)) countResult(game, winner ?? null);
  // 'finished' comes after the spread, so a state in `change` cannot keep the game going.
  changeGame(game, { ...change, state: 'finished' });
  // Nothing is left to do in this game, so news of it that still waits for either player is
  // settled.
  settleNews(game.id, 'game', playersOf(game));
}
