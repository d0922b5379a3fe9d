/** Group games as they are stored, and as each viewer gets them. */
import type { Member } from '#server/core/accounts.ts';
import { now } from '#server/core/clock.ts';
import { all, anyOf, sql } from '#server/core/database.ts';
import { notFound } from '#server/core/refusal.ts';
import type { GroupGame, GroupGamePerson } from '#shared/records/group-games.ts';
import { type GroupGameKind, groupGames } from '#shared/vocabulary/games.ts';
import type { Play } from './group-rules.ts';
import { type KindState, rulesOf } from './kinds.ts';

/**
 * A row of groupGames with two columns from its message and conversation. options, players and
 * state are JSON as text; playersOf and playOf parse the latter two.
 */
export type StoredGroupGame = {
  id: string;
  organizationId: string;
  kind: GroupGameKind;
  options: string;
  hostId: string;
  players: string;
  life: GroupGame['life'];
  outcome: GroupGame['outcome'];
  phase: string;
  phaseCount: number;
  phaseVersion: number;
  endsAt: string | null;
  state: string | null;
  version: number;
  // Of the message.
  conversationId: string;
  archived: number;
};

/** Those whose message is there, by their ids. */
export function storedGames(ids: readonly string[]): Map<string, StoredGroupGame> {
  // Ids without a game, or whose message is deleted, are simply absent from the result, so callers
  // cannot count on one entry for each id.
  const rows = all<StoredGroupGame>(
    sql`select groupGames.*, conversationId, archived
        from groupGames join messages on messages.id = groupGames.id
          join conversations on conversations.id = conversationId
        where groupGames.id in ${anyOf(ids)} and deletedAt is null`,
  );
  return new Map(rows.map((row) => [row.id, row]));
}

/**
 * Refuses with not found where storedGames leaves a gap, so callers need no check of their own.
 */
export function storedGame(messageId: string): StoredGroupGame {
  const game = storedGames([messageId]).get(messageId);
  if (!game) throw notFound('This game is not here any more.');
  return game;
}

export const playersOf = ({ players }: Pick<StoredGroupGame, 'players'>): string[] =>
  JSON.parse(players) as string[];

/** Null before it has begun. */
export function playOf(game: StoredGroupGame): Play<KindState> | null {
  if (game.state === null) return null;
  // The rules reckon the end of a phase in milliseconds, while the row holds it as text.
  return {
    players: playersOf(game),
    phase: game.phase,
    phaseCount: game.phaseCount,
    endsAt: game.endsAt === null ? null : Date.parse(game.endsAt),
    isOver: game.life === 'finished',
    state: JSON.parse(game.state) as KindState,
  };
}

/**
 * Names for all the games are fetched in one query, instead of one for each game.
 */
export function groupGamesFor(viewer: Member, ids: readonly string[]): Map<string, GroupGame> {
  const games = [...storedGames(ids).values()];
  const nameOf = namesIn(games);
  return new Map(games.map((game) => [game.id, recordFor(viewer, game, nameOf)]));
}

export function groupGameFor(viewer: Member, messageId: string): GroupGame {
  const game = storedGame(messageId);
  return recordFor(viewer, game, namesIn([game]));
}

type PersonOf = (membershipId: string) => GroupGamePerson;

/** Also of those who have left the team. */
function namesIn(games: readonly StoredGroupGame[]): PersonOf {
  // The host is named in the record even when not among the players, so their id is needed too;
  // the set drops it where it comes twice.
  const ids = new Set(games.flatMap((game) => [game.hostId, ...playersOf(game)]));
  const rows = all<{ id: string; name: string }>(
    sql`select memberships.id, displayName as name from memberships join users on users.id = userId
        where memberships.id in ${anyOf([...ids])}`,
  );
  const names = new Map(rows.map(({ id, name }) => [id, name]));
  // An id without a row gets an empty name instead of an error.
  return (membershipId) => ({ membershipId, name: names.get(membershipId) ?? '' });
}

/**
 * Puts together what one viewer may see and do. The same row gives different records: me, view and
 * can depend on the viewer, while scores and ranks are alike for everybody.
 */
function recordFor(viewer: Member, game: StoredGroupGame, personOf: PersonOf): GroupGame {
  const { kind, life, outcome, hostId, phase, endsAt, version } = game;
  const { name, min, max } = groupGames[kind];
  const rules = rulesOf(kind);
  const play = playOf(game);
  const ids = playersOf(game);
  const me = ids.includes(viewer.membershipId);
  const isHost = hostId === viewer.membershipId;
  // Before the game has begun play is null, so everybody has score 0. Ranks, and with them the
  // winners, come only when it is finished.
  const players = ranked(ids, play && ((id) => rules.merit(play, id)), life === 'finished').map(
    ({ id, score, rank }) => ({ person: personOf(id), score, rank }),
  );
  const canAct = game.archived === 0 && !viewer.guest;
  // A running game takes newcomers only if its rules have a join, as break has and trivia has not.
  const canJoin = life === 'open' || (life === 'playing' && rules.join !== undefined);
  // Those who do not play get the view made for null, in which trivia, for example, leaves mine
  // empty. winners is empty when nobody scored, and holds several people on a tie for first place.
  // The host cannot leave an open game but can cancel it.
  return {
    kind,
    name,
    life,
    outcome,
    host: personOf(hostId),
    players,
    winners: players.filter(({ rank }) => rank === 1).map(({ person }) => person),
    me,
    max,
    phase: life === 'playing' ? phase : '',
    endsAt: life === 'playing' ? endsAt : null,
    now: now(),
    version,
    view: play && rules.view(play, me ? viewer.membershipId : null),
    can: {
      join: canAct && canJoin && !me && ids.length < max,
      leave: canAct && me && (life === 'playing' || (life === 'open' && !isHost)),
      start: canAct && isHost && life === 'open' && ids.length >= min,
      cancel: canAct && isHost && life === 'open',
      move: canAct && me && life === 'playing',
    },
    // Its kind and its view belong together: both come from the same rules.
  } as GroupGame;
}

/**
 * The first number is the score that is shown; the others only decide between equal scores.
 */
type Merit = readonly [score: number, ...rest: number[]];

/** Equal players share a rank. Whoever got nothing has none. */
function ranked(
  players: readonly string[],
  meritOf: ((player: string) => Merit) | null,
  isOver: boolean,
): { id: string; score: number; rank: number | null }[] {
  const merits = players.map((id) => ({ id, merit: meritOf?.(id) ?? ([0] as const) }));
  return merits.map(({ id, merit }) => {
    // The rank is one more than the number of players who did better: scores of 17, 14, 14 and 9
    // give the ranks 1, 2, 2 and 4.
    const better = merits.filter((other) => isBetter(other.merit, merit)).length;
    return { id, score: merit[0], rank: isOver && merit[0] > 0 ? better + 1 : null };
  });
}

function isBetter(one: Merit, other: Merit): boolean {
  // The first place where they differ decides, so 14, 0 beats 14, -2. When none differs, place is
  // -1 and neither is better, which is why equal players share a rank.
  const place = one.findIndex((value, index) => value !== other[index]);
  return place !== -1 && (one[place] ?? 0) > (other[place] ?? 0);
}
