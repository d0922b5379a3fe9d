/**
 * How a group game goes on: people join, start it and play, and each phase ends by itself. A move counts as long as its
 * phase lasts, whatever others sent in between.
 */

import type { Member } from '#server/core/accounts.ts';
import { nowInMs } from '#server/core/clock.ts';
import { sql, update, write } from '#server/core/database.ts';
import { dueJob, scheduleIn } from '#server/core/jobs.ts';
import { emit } from '#server/core/live-events.ts';
import { forbidden, Refusal } from '#server/core/refusal.ts';
import { tellOfCard } from '#server/domains/chat/public/cards.ts';
import { countPlay, needPlayTime } from '#server/domains/games/public/play-time.ts';
import { startGame } from '#server/domains/games/public/start-game.ts';
import { GameRuleError } from '#shared/games/game-rules.ts';
import { pairKey } from '#shared/games/pair-key.ts';
import type { GroupGame } from '#shared/records/group-games.ts';
import { applyRule } from '#shared/rules/form.ts';
import {
  type GameMoveBody,
  type GroupGameOptions,
  type GroupMove,
  groupMoveRules,
} from '#shared/rules/games.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { type BreakGameKind, type GroupGameKind, groupGames } from '#shared/vocabulary/games.ts';
import { type BreakState, partnerOf } from './channel/break-rules.ts';
import { groupGameFor, playersOf, playOf, type StoredGroupGame, storedGame, storedGames } from './games.ts';
import { over, type Play } from './group-rules.ts';
import { type KindState, rulesOf } from './kinds.ts';

/** So long an invitation waits for its host to start. */
const OPEN_MS = DAY_MS;

/**
 * Each action gives back the whole game as the caller sees it, so a repeated press gets a full
 * answer too.
 */
type Answer = { groupGame: GroupGame };
type GroupAction = 'join' | 'start' | 'cancel' | 'leave';

/** Pages read the game again, and tell nothing. */
const movedOn = () => new Refusal(409, 'moved_on', 'The game moved on. Have another look.');

/**
 * Reads, checks and changes within one write, so that what was checked still holds when it is
 * changed. The rights come from the same view that the page gets, so a button that is shown and a
 * press that is accepted follow one rule.
 */
export const act = (member: Member, messageId: string, action: GroupAction): Answer =>
  write(() => {
    const game = storedGame(messageId);
    const { me, can } = groupGameFor(member, messageId);
    // A second press, or one whose answer got lost.
    const isDone =
      (action === 'join' && me) ||
      (action === 'leave' && !me) ||
      (action === 'start' && game.life === 'playing');
    if (!isDone) {
      // A player, or somebody too late to join, probably has an old page and gets 409; anybody
      // else gets 403. So a player who is not the host gets 409 for starting.
      if (!can[action]) throw me || action === 'join' ? movedOn() : forbidden();
      actions[action](game, member);
    }
    // Read again, since the view above is from before the change.
    return { groupGame: groupGameFor(member, messageId) };
  });

/**
 * What each action does once act has checked that it is allowed. These run inside its write and
 * check no rights themselves.
 */
const actions: Record<GroupAction, (game: StoredGroupGame, member: Member) => void> = {
  join: (game, member) => {
    needPlayTime(member);
    countPlay(member);
    const players = [...playersOf(game), member.membershipId];
    const play = playOf(game);
    const at = nowInMs();
    // Before the start there is no play, so a longer list of players is enough. In a running game
    // the rules take the newcomer in, as a break does when it pairs them up.
    if (!play) change(game, { players: JSON.stringify(players) });
    else keep(game, rulesOf(game.kind).join?.({ ...play, players }, member.membershipId, at) ?? play, at);
  },
  start: (game, member) => {
    countPlay(member);
    const options = JSON.parse(game.options) as GroupGameOptions;
    // The rules may refuse to begin, and that reaches the host as a 422 like a refused move.
    allowed(() => beginGame({ ...game, options, players: playersOf(game) }, nowInMs()));
  },
  cancel: (game) => endUnplayed(game, 'cancelled'),
  leave: (game, { membershipId }) => leaveGroupGame(game, membershipId),
};

/**
 * Checks go from who is asking, through the form of the move and the phase, to the rules of the
 * kind. Play is counted only after the rules have accepted the move.
 */
export const move = (member: Member, messageId: string, body: GameMoveBody): Answer =>
  write(() => {
    const game = storedGame(messageId);
    const player = member.membershipId;
    if (!playersOf(game).includes(player)) throw forbidden('You are watching this game.');
    if (game.archived) throw forbidden('This channel is archived.');
    const given = applyRule<GroupMove<GroupGameKind>>(groupMoveRules[game.kind], body.move);
    if (!given.ok) throw new Refusal(422, 'illegal', 'That move is not allowed.', ['move']);

    const before = playOf(game);
    const isDrawing = given.value.type === 'stroke';
    // With a phase that began at version 7 and a game now at 12, a move made at 7 still counts and
    // one made at 6 is late. Strokes are let through whatever their version.
    const isLate = body.version < game.phaseVersion && !isDrawing;
    if (!before || before.isOver || isLate) throw movedOn();
    const at = nowInMs();
    const after = allowed(() => rulesOf(game.kind).move(before, player, given.value, at));
    countPlay(member);
    // Rules hand back the very same object when a move changes nothing, as with one sent twice.
    // Then nothing is stored and the version stays. Rules that altered the object in place would
    // lose the move here.
    if (after !== before) keep(game, after, at);
    return { groupGame: groupGameFor(member, messageId) };
  });

/**
 * Turns a refusal by the rules into an answer for the player. Other errors go on up, so that a
 * fault is not passed off as a forbidden move.
 */
function allowed<Result>(apply: () => Result): Result {
  try {
    return apply();
  } catch (error) {
    if (error instanceof GameRuleError) throw new Refusal(422, error.code, error.message, ['move']);
    throw error;
  }
}

/** Two who are paired up in a break both ask for a game: the first one's counts. */
export const playInBreak = (member: Member, messageId: string, kind: BreakGameKind): Answer =>
  write(() => {
    const game = storedGame(messageId);
    const play = playOf(game) as Play<BreakState> | null;
    if (game.kind !== 'break' || !play || play.isOver) throw movedOn();
    if (game.archived) throw forbidden('This channel is archived.');
    const { membershipId, organizationId } = member;
    const partner = partnerOf(play.state, membershipId);
    if (!partner) throw movedOn();
    // The key has to be the same whichever of the two asks, as it is what lets the second press
    // find the first one's game.
    const pair = pairKey(membershipId, partner);
    // If Ann has started xo, Ben's rps ends up here with the pair present: no second game begins,
    // and the answer shows him hers.
    if (!(pair in play.state.started)) {
      needPlayTime(member);
      const { conversationId } = game;
      const started = startGame({
        organizationId,
        conversationId,
        kind,
        hostId: membershipId,
        opponentId: partner,
      });
      countPlay(member);
      const state: BreakState = { ...play.state, started: { ...play.state.started, [pair]: started } };
      // Not keep, because the phase goes on: its end is scheduled already and its version must not
      // move.
      change(game, { state: JSON.stringify(state) });
    }
    return { groupGame: groupGameFor(member, messageId) };
  });

type Beginning = Pick<StoredGroupGame, 'id' | 'organizationId' | 'kind' | 'version'> & {
  options: GroupGameOptions;
  players: readonly string[];
};

/** Part of a write. */
export function beginGame(
  { id, organizationId, kind, version, options, players }: Beginning,
  at: number,
): void {
  const play = rulesOf(kind).begin({ players, options, at, organizationId });
  // A phase count of 0 and a life of open stand for a game not yet begun. The first phase has
  // count 1, so keep sees a new phase, schedules its end and tells of the card.
  keep({ id, version, phaseCount: 0, life: 'open' }, play, at);
}

type Kept = Pick<StoredGroupGame, 'id' | 'version' | 'phaseCount' | 'life'>;

/** Part of a write: the game stands like this from now on. */
function keep(game: Kept, play: Play<KindState>, at: number): void {
  const life = play.isOver ? 'finished' : 'playing';
  // In a new phase both versions become the same: from version 8 the game and its phase go to 9,
  // and moves made at 8 are late. Within a phase only the game's version rises.
  const isNewPhase = play.phaseCount !== game.phaseCount;
  change(game, {
    players: JSON.stringify(play.players),
    life,
    outcome: play.isOver ? 'done' : null,
    phase: play.phase,
    phaseCount: play.phaseCount,
    phaseVersion: isNewPhase ? game.version + 1 : undefined,
    endsAt: play.endsAt === null ? null : new Date(play.endsAt).toISOString(),
    state: JSON.stringify(play.state),
  });
  // The job carries the phase count, so it can tell later whether its phase is still on. An
  // earlier job is not called off; it finds another count and does nothing.
  if (isNewPhase && play.endsAt !== null) {
    scheduleIn(endPhase, play.endsAt - at, { id: game.id, phaseCount: play.phaseCount });
  }
  // Every page that shows the message reads it again, so it hears of nothing in between.
  if (life !== game.life) tellOfCard({ name: 'groupGame', recordId: game.id });
}

/**
 * The next version is counted from the game that was handed in, not from the database. So change a
 * game once for each time it is read: a second change from the same object would give the same
 * version again.
 */
const change = (
  { id, version }: Pick<StoredGroupGame, 'id' | 'version'>,
  columns: Parameters<typeof update>[1],
) => update('groupGames', { ...columns, version: version + 1 }, sql`id = ${id}`);

/** Of a phase that ended sooner nothing is left to do. */
const endPhase = dueJob(
  'end a phase of a group game',
  ({ id, phaseCount }: { id: string; phaseCount: number }) => {
    const game = storedGames([id]).get(id);
    // If phase 2 ended early because everybody had voted, its job finds the count at 3 and stops.
    // The life is checked as well, because an invitation that was cancelled keeps its count of 0.
    if (!game || game.life === 'finished' || game.phaseCount !== phaseCount) return;
    const play = playOf(game);
    const at = nowInMs();
    // No play means that the invitation's own job came due before the host started.
    if (play) keep(game, rulesOf(game.kind).timeUp(play, at), at);
    else endUnplayed(game, 'expired');
    // Whoever plays with their partner does not look at the break.
    if (game.kind === 'break') emit({ membershipIds: playersOf(game) }, { type: 'break_over' });
  },
);

/**
 * The count of 0 fits only while the game has not begun; the first phase makes it 1, and this job
 * then has no effect.
 */
export const expireLater = (id: string): void => scheduleIn(endPhase, OPEN_MS, { id, phaseCount: 0 });

/** Part of a write: it never began. */
function endUnplayed(game: StoredGroupGame, outcome: 'cancelled' | 'expired'): void {
  change(game, { life: 'finished', outcome });
  tellOfCard({ name: 'groupGame', recordId: game.id });
}

/** Part of a write: somebody does not play any more, also because they are gone. */
export function leaveGroupGame(game: StoredGroupGame, membershipId: string): void {
  const players = playersOf(game).filter((id) => id !== membershipId);
  const before = playOf(game);
  if (!before) {
    if (game.hostId === membershipId) endUnplayed(game, 'cancelled');
    else change(game, { players: JSON.stringify(players) });
    return;
  }
  const at = nowInMs();
  const play = { ...before, players };
  const { leave } = rulesOf(game.kind);
  // When one of three leaves a sketch, two are below its minimum and it is over. A break goes on
  // even then, since others may still come.
  const isEnough = players.length >= groupGames[game.kind].min || canJoinLater(game.kind);
  // Where the kind has no leave, the play goes on with the shorter list. The phase count then
  // stays the same, so the end already scheduled still holds.
  keep(game, isEnough ? (leave?.(play, membershipId, at) ?? play) : over(play), at);
}

/**
 * Having a join rule is the sign for this. A kind that gains one will therefore also go on with
 * fewer players than its minimum.
 */
const canJoinLater = (kind: GroupGameKind) => rulesOf(kind).join !== undefined;
