/*
 * Lists SQL changes by name, which together lay out the tables behind games of two and the
 * standings drawn from them. A row in games has the id of its message, and that reference is
 * checked only at commit, so a transaction may write the game before the message. The second
 * change fills gameTallies from the games that have already ended, and the third sums up those
 * rows, so their order matters. Play time, tallies and ratings belong to a membership and
 * disappear with it.
 */
import type { TableChanges } from '#server/core/database.ts';

/**
 * The first tallies come from reading every game twice, once as seat 0 for the host and once as
 * seat 1 for the opponent, because winner holds a seat. With winner 0 the host's row adds a win
 * and the opponent's a loss; with winner null both add a draw. The operator "is" gives 0 or 1 even
 * for null, where = would give null. Games without an opponent yield no row for seat 1. The sums
 * for all time share the primary key with the monthly rows, so inserting them a second time would
 * fail.
 */
export const gameTables: TableChanges = {
  'games of two, and how long people play': `
  -- Each has the id of the message that invites to it. They stay on record when it is deleted.
  create table games (
    id text primary key references messages (id) on delete cascade deferrable initially deferred,
    organizationId text not null references organizations on delete cascade,
    kind text not null,
    hostId text not null references memberships on delete cascade,
    opponentId text references memberships on delete cascade,
    openInvite integer not null,                -- whoever reads the message may take it
    state text not null default 'invited',      -- invited, playing, finished
    position text not null,                     -- as JSON, in the form of its kind
    moveCount integer not null default 0,
    version integer not null default 0,
    outcome text,
    winner integer,
    reason text,
    finishedAt text,
    rematchId text references games (id) on delete set null
  ) strict, without rowid;
  create index gamesOfHost on games (hostId, state);
  create index gamesOfOpponent on games (opponentId, state);
  create index rematches on games (rematchId) where rematchId is not null;

  create table playTime (
    membershipId text primary key references memberships on delete cascade,
    organizationId text not null references organizations on delete cascade,
    day text not null,                          -- the latest on which they played, by the organization's clocks
    ms integer not null,                        -- how long on that day
    lastAt text not null                        -- when there was a sign of it last
  ) strict, without rowid;`,
  'standings of games': `
  -- Counted as games end: nobody adds up thousands of them to see who is ahead.
  create table gameTallies (
    organizationId text not null references organizations on delete cascade,
    month text not null,                        -- in which the games ended, by the organization's clocks: 2026-11
    kind text not null,
    membershipId text not null references memberships on delete cascade,
    wins integer not null default 0,
    draws integer not null default 0,
    losses integer not null default 0,
    primary key (organizationId, month, kind, membershipId)
  ) strict, without rowid;
  create index gameTalliesOf on gameTallies (membershipId);
  insert into gameTallies
    select organizationId, substr(finishedAt, 1, 7), kind, membershipId,
      sum(winner is seat), sum(winner is null), sum(winner is 1 - seat)
    from (select games.*, 0 as seat, hostId as membershipId from games
          union all select games.*, 1, opponentId from games)
    where outcome in ('win', 'draw', 'resigned') and membershipId is not null
    group by 1, 2, 3, 4;

  create table gameRatings (
    membershipId text not null references memberships on delete cascade,
    kind text not null,
    organizationId text not null references organizations on delete cascade,
    rating integer not null,
    primary key (membershipId, kind)
  ) strict, without rowid;`,
  // Under no month: whoever asks for all time need not wait until years are added up.
  'standings of all time': `
  insert into gameTallies
    select organizationId, '', kind, membershipId, sum(wins), sum(draws), sum(losses)
    from gameTallies group by organizationId, kind, membershipId;`,
};
