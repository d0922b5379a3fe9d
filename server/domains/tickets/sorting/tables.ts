/**
 * Holds SQL under descriptive titles. The primary key of `sortedTickets` lets `applyRule` insert
 * with `on conflict do nothing` and count a rule only when a row was really added; tickets whose
 * `madeBy` is null escape the unique index.
 */
export const sortingTables = {
  'new tickets are sorted and shared': `
  create table sharingTurns (                 -- who got a ticket last, whoever gave it to them
    membershipId text primary key references memberships on delete cascade,
    turn integer not null
  ) strict, without rowid;
  create table sortedTickets (                -- so that a rule counts each ticket once
    ticketId text not null references tickets (id) on delete cascade,
    ruleId text not null,
    primary key (ticketId, ruleId)
  ) strict, without rowid;`,

  'a new internal ticket is made once': `
  alter table tickets add column madeBy text; -- its maker and the key of their request
  create unique index ticketsMadeOnce on tickets (madeBy) where madeBy is not null;`,
};
