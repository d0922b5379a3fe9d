/**
 * The time that an organization gives each person a day for break games. Once it is used up, nobody begins or joins one,
 * but whoever plays already can finish.
 */
import type { Member } from '#server/core/accounts.ts';
import { now, nowInMs } from '#server/core/clock.ts';
import { get, run, sql } from '#server/core/database.ts';
import { forbidden } from '#server/core/refusal.ts';
import { settingsOf, todayOf } from '#server/domains/settings/public/vavado-settings.ts';
import type { RecessTime } from '#shared/records/games.ts';

type Player = Pick<Member, 'organizationId' | 'membershipId'>;

/** Whoever is away for longer between two moves has done something else. */
const LONGEST_PAUSE_MS = 60_000;
/** The page tells every half a minute that a puzzle goes on, and once that may get lost. */
const LONGEST_BETWEEN_BEATS_MS = 75_000;

type Played = { day: string; ms: number; lastAt: string };
const playedBy = ({ membershipId }: Player) =>
  get<Played>(sql`select day, ms, lastAt from playTime where membershipId = ${membershipId}`);

/** Part of a write: a sign that the person plays, such as a move. It counts the time since the one before. */
export const countPlay = (player: Player): void =>
  countSince(player, (pause) => Math.min(pause, LONGEST_PAUSE_MS));

/** Part of a write: what has no moves still goes on. The first beat after a while counts nothing: they only look again. */
export const countBeat = (player: Player): void =>
  countSince(player, (pause) => (pause > LONGEST_BETWEEN_BEATS_MS ? 0 : pause));

function countSince(player: Player, playedOf: (pause: number) => number): void {
  const { membershipId, organizationId } = player;
  const day = todayOf(organizationId);
  const played = playedBy(player);
  const pause = played ? nowInMs() - Date.parse(played.lastAt) : 0;
  const ms = (played?.day === day ? played.ms : 0) + playedOf(Math.max(0, pause));
  run(
    sql`insert into playTime values (${membershipId}, ${organizationId}, ${day}, ${Math.round(ms)}, ${now()})
        on conflict do update set day = excluded.day, ms = excluded.ms, lastAt = excluded.lastAt`,
  );
}

export function recessTimeOf(player: Player): RecessTime {
  const limitMinutes = settingsOf(player.organizationId).recessDailyMinutes;
  if (limitMinutes === null) return { limitMinutes, leftSeconds: null };
  const played = playedBy(player);
  const ms = played?.day === todayOf(player.organizationId) ? played.ms : 0;
  return { limitMinutes, leftSeconds: Math.max(0, Math.ceil(limitMinutes * 60 - ms / 1000)) };
}

/** For whoever wants to begin or join a game. */
export function needPlayTime(player: Player): void {
  if (!settingsOf(player.organizationId).recessGames) {
    throw forbidden('Games are switched off in this vavado. A game already under way can still be finished.');
  }
  if (recessTimeOf(player).leftSeconds === 0) {
    throw forbidden('Your Recess time for today is used up. A game already under way can still be finished.');
  }
}
