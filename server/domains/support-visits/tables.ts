/*
 * Lays down the tables behind support visits, in SQLite's dialect, and the shape in which the code
 * reads a visit. A code opens a visit, and events, shown items and fixes hang on that visit and go
 * when it is deleted. Two rules are kept by partial unique indexes rather than by code alone: one
 * visit without an end for each organization, and one open showing for each item in a visit.
 */
import type { TableChanges } from '#server/core/database.ts';
import type { VisitEnd } from '#shared/records/support-visits.ts';
import type { SupportMode } from '#shared/vocabulary/support-visits.ts';

/**
 * A row of supportVisits without its codeId. Times are text and are compared as text with `now()`,
 * so they must all have the same form.
 */
export type VisitRow = {
  id: string;
  organizationId: string;
  /**
   * Becomes null when the user is deleted; the visit stays, but ownVisit no longer finds it for
   * anybody.
   */
  repUserId: string | null;
  /**
   * A copy from the time of the visit, so the record can still name the visitor later.
   */
  repFirstName: string;
  mode: SupportMode;
  openedAt: string;
  expiresAt: string;
  /**
   * Null does not prove that the visit goes on: it may have run out before its end was written.
   * Ask isLive, which looks at expiresAt too.
   */
  endedAt: string | null;
  /**
   * Written together with endedAt by endVisit, which puts `expired` here if the time had already
   * run out, whoever asked for the end.
   */
  endedBy: VisitEnd | null;
};

/**
 * The second entry adds an index without the condition on unshownAt, since the record of a visit
 * also lists what was taken back.
 */
export const supportTables: TableChanges = {
  'visits by Halvo Support': `
  create table supportCodes (
    id text primary key,
    organizationId text not null references organizations on delete cascade,
    mode text not null,                       -- look, fix
    hours integer not null,                   -- how long the visit may last that it opens
    codeHash text not null,
    state text not null default 'waiting',    -- waiting, used, locked, cancelled
    wrongTries integer not null default 0,    -- by anybody, while it waited
    createdAt text not null,
    expiresAt text not null
  ) strict, without rowid;
  create index supportCodesOfOrganization on supportCodes (organizationId, expiresAt);

  create table supportVisits (
    id text primary key,
    organizationId text not null references organizations on delete cascade,      -- that is visited
    codeId text unique,                       -- that let them in; it may be gone
    repUserId text references users on delete set null,
    repFirstName text not null,               -- as it was then: the record outlives their account
    mode text not null,
    openedAt text not null,
    expiresAt text not null,
    endedAt text,
    endedBy text                              -- customer, rep, expired
  ) strict, without rowid;
  create unique index visitThatGoesOn on supportVisits (organizationId) where endedAt is null;
  create index supportVisitsOfOrganization on supportVisits (organizationId, openedAt);
  create index supportVisitsOfRep on supportVisits (repUserId) where endedAt is null;

  create table supportVisitEvents (           -- the record of what happened in a visit
    rowKey integer primary key,
    id text not null unique,
    organizationId text not null references organizations on delete cascade,
    visitId text not null references supportVisits on delete cascade,
    kind text not null,                       -- opened, viewed, change, shown, unshown, ended
    what text not null,
    count integer not null default 1,         -- of looks at the same area
    byId text references memberships on delete set null,      -- null: the visitor, or nobody
    at text not null
  ) strict;
  create index supportEventsOfVisit on supportVisitEvents (visitId, kind, what);

  create table supportShownItems (
    id text primary key,
    organizationId text not null references organizations on delete cascade,
    visitId text not null references supportVisits on delete cascade,
    kind text not null,                       -- message, email, file
    itemId text not null,
    byId text references memberships on delete set null,
    shownAt text not null,
    unshownAt text
  ) strict, without rowid;
  create unique index supportShownOnce on supportShownItems (visitId, kind, itemId) where unshownAt is null;

  create table supportFixes (                 -- from when the visitor is told what one will do
    id text primary key,
    organizationId text not null references organizations on delete cascade,
    visitId text not null references supportVisits on delete cascade,
    kind text not null,
    targetId text not null,
    words text not null,
    at text not null,
    doneWords text                            -- null until it is done
  ) strict, without rowid;
  create index supportFixesOfVisit on supportFixes (visitId);`,
  'all that was shown in a visit': `create index supportShownInVisit on supportShownItems (visitId, shownAt);`,
};
