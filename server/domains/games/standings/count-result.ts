/** What the end of a game does to its players' standing. */
import { all, anyOf, run, sql } from '#server/core/database.ts';
import { todayOf } from '#server/domains/settings/public/vavado-settings.ts';
import { otherPlayer, type Seat } from '#shared/games/game-rules.ts';
import type { TwoPlayerKind } from '#shared/vocabulary/games.ts';

type Played = { organizationId: string; kind: TwoPlayerKind; hostId: string; opponentId: string | null };

/** Stands in place of a month. */
export const ALL_TIME = '';

const FIRST_RATING = 1000;
/** The most that one game adds or takes. */
const MOST_GAINED = 32;
/** Whoever is so much stronger is expected to win ten times as often as to lose. */
const TEN_TIMES_STRONGER = 400;

/** Part of the write in which a game ends. Without a winner it is a draw. */
export function countResult({ organizationId, kind, hostId, opponentId }: Played, winner: Seat | null): void {
  if (!opponentId) return;
  const month = todayOf(organizationId).slice(0, 7);
  const players = [hostId, opponentId] as const;
  for (const seat of [0, 1] as const) {
    addToTally(
      { organizationId, month, kind, membershipId: players[seat] },
      {
        wins: Number(winner === seat),
        draws: Number(winner === null),
        losses: Number(winner === otherPlayer(seat)),
      },
    );
  }

  const known = new Map(
    all<{ membershipId: string; rating: number }>(
      sql`select membershipId, rating from gameRatings where kind = ${kind} and membershipId in ${anyOf(players)}`,
    ).map(({ membershipId, rating }) => [membershipId, rating]),
  );
  const [host, opponent] = players.map((id) => known.get(id) ?? FIRST_RATING) as [number, number];
  const expected = 1 / (1 + 10 ** ((opponent - host) / TEN_TIMES_STRONGER));
  const scored = winner === null ? 0.5 : 1 - winner;
  const gained = Math.round(MOST_GAINED * (scored - expected));
  const ratings = [host + gained, opponent - gained] as const;
  for (const seat of [0, 1] as const) {
    run(
      sql`insert into gameRatings values (${players[seat]}, ${kind}, ${organizationId}, ${ratings[seat]})
          on conflict do update set rating = excluded.rating`,
    );
  }
}

type Player = { organizationId: string; month: string; kind: TwoPlayerKind; membershipId: string };
type Results = { wins: number; draws: number; losses: number };

/** Part of a write: counts in the month, such as 2026-11, and for all time. */
export function addToTally(
  { organizationId, month, kind, membershipId }: Player,
  { wins, draws, losses }: Results,
): void {
  for (const when of [month, ALL_TIME]) {
    run(
      sql`insert into gameTallies (organizationId, month, kind, membershipId, wins, draws, losses)
          values (${organizationId}, ${when}, ${kind}, ${membershipId}, ${wins}, ${draws}, ${losses})
          on conflict do update set wins = wins + excluded.wins, draws = draws + excluded.draws,
            losses = losses + excluded.losses`,
    );
  }
}
