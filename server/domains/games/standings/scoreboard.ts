/*
 * Builds the scoreboard of an organization for one reader from the tallies that finished games
 * leave behind. One query ranks everybody in the chosen period and brings the top ranks together
 * with the reader's own row, and a second finds who came first in each kind last month. The two
 * are then joined by membership, so that a row also carries its person's titles.
 */
import type { Member } from '#server/core/accounts.ts';
import { all, sql } from '#server/core/database.ts';
import { todayOf } from '#server/domains/settings/public/vavado-settings.ts';
import type { Scoreboard, ScoreboardRow } from '#shared/records/recess.ts';
import type { ScoreboardQuery } from '#shared/rules/games.ts';
import { TWO_PLAYER_KINDS, type TwoPlayerKind } from '#shared/vocabulary/games.ts';

import { ALL_TIME } from './count-result.ts';

/** Whoever shares the last rank is listed too. */
const LISTED_RANKS = 10;

/** Most wins first, then fewest losses. Whoever is equal shares a rank. */
const RANK = sql`rank() over (order by sum(wins) desc, sum(losses))`;

/**
 * A row as the query gives it, with the person's fields beside the numbers; they are nested
 * further down.
 */
type Row = Omit<ScoreboardRow, 'person' | 'champion'> & ScoreboardRow['person'];

export function scoreboardFor(
  { organizationId, membershipId: ownId }: Member,
  { period, kind }: ScoreboardQuery,
): Scoreboard {
  const month = todayOf(organizationId).slice(0, 7);
  const lastMonth = monthBefore(month);
  // All-time tallies are stored under a month of their own, so each period comes down to one value
  // to compare with.
  const ended = { month, last: lastMonth, all: ALL_TIME }[period];
  // Champions are those of last month, whichever period and kind are asked for.
  const champions = championsOf(organizationId, lastMonth);
  // Ranks are worked out over everybody before the list is cut, so the reader's own row keeps its
  // true rank, such as 14. For all kinds the tallies are summed per person, and the join on `kind`
  // then finds no rating.
  const standing = all<Row>(
    sql`with standing as (
          select membershipId, ${RANK} as rank, sum(wins) as wins, sum(draws) as draws, sum(losses) as losses
          from gameTallies join members on members.id = membershipId
          where gameTallies.organizationId = ${organizationId} and month = ${ended}
            and ${kind === 'all' ? sql`true` : sql`kind = ${kind}`}
          group by membershipId)
        select standing.*, displayName as name, rating
        from standing join members on members.id = standing.membershipId join users on users.id = userId
          left join gameRatings on gameRatings.membershipId = standing.membershipId and kind = ${kind}
        where rank <= ${LISTED_RANKS} or standing.membershipId = ${ownId} order by rank, name`,
  ).map(
    ({ membershipId, name, ...row }): ScoreboardRow => ({
      ...row,
      person: { membershipId, name },
      champion: champions.filter((one) => one.membershipId === membershipId).map((one) => one.kind),
    }),
  );
  // The query may bring the reader's row from below the list, so it is taken out of `rows` here.
  // `me` is null for a reader without a tally in the period.
  return {
    rows: standing.filter(({ rank }) => rank <= LISTED_RANKS),
    me: standing.find(({ person }) => person.membershipId === ownId) ?? null,
    champions: champions.map(({ kind, name }) => ({ kind, person: { name } })),
  };
}

export function monthBefore(month: string): string {
  const [year = 0, number = 1] = month.split('-').map(Number);
  // Months count from 0 here, so the one before is `number - 2`. For 2026-01 that is -1, which
  // `Date.UTC` turns into December: 2025-12.
  return new Date(Date.UTC(year, number - 2)).toISOString().slice(0, 7);
}

/**
 * One title of one person: equals share first place, so a kind can have several. The sort by kind
 * keeps the query's order of names within each.
 */
type Champion = { kind: TwoPlayerKind; membershipId: string; name: string };

/** Who stood first in each game. Nobody does without having won. */
const championsOf = (organizationId: string, month: string): Champion[] =>
  all<Champion>(
    sql`select kind, membershipId, displayName as name
        from (select *, rank() over (partition by kind order by wins desc, losses) as rank
              from gameTallies join members on members.id = membershipId
              where gameTallies.organizationId = ${organizationId} and month = ${month})
          join users on users.id = userId
        where rank = 1 and wins > 0 order by name`,
  ).toSorted((a, b) => TWO_PLAYER_KINDS.indexOf(a.kind) - TWO_PLAYER_KINDS.indexOf(b.kind));
