/*
 * Keeps one row for each member and day in either puzzle, and drops it along with the membership
 * or organization.
 */
import type { TableChanges } from '#server/core/database.ts';

/**
 * The inserts name no columns, so their order here counts. The primary key makes a second result
 * conflict, and the first stays.
 */
export const recessTables: TableChanges = {
  'results of daily puzzles': `
  -- The days are those of the organization's clocks: 2026-11-03.
  create table ladderResults (
    membershipId text not null references memberships on delete cascade,
    day text not null,
    organizationId text not null references organizations on delete cascade,
    steps integer not null,
    primary key (membershipId, day)
  ) strict, without rowid;
  create table warmupResults (
    membershipId text not null references memberships on delete cascade,
    day text not null,
    organizationId text not null references organizations on delete cascade,
    score integer not null,
    seconds integer not null,
    primary key (membershipId, day)
  ) strict, without rowid;`,
};
