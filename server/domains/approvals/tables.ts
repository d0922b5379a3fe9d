/*
 * Defines the database tables behind approvals as named changes, each a piece of SQL under its
 * description. Requests belong to an organization, and their approvers and events hang on them by
 * foreign keys, so deleting a request takes both along. A request carries its own type name, kind
 * and rule beside `typeId`, and can therefore still be shown when the type's row is gone and that
 * id has become null.
 */
import type { TableChanges } from '#server/core/database.ts';

/**
 * The second change alters a table that the first creates, so their order matters; its default
 * gives rows that exist already a value for the new column. The deferred reference from approvals
 * to messages is checked at commit, so either row can be written first within a transaction. In
 * approvers, `place` gives the order, and the unique pair keeps one person from standing twice on
 * the same request.
 */
export const approvalTables: TableChanges = {
  'approvals and their types': `
  create table approvalTypes (                -- the organization's own
    rowKey integer primary key,
    id text not null unique,
    organizationId text not null references organizations on delete cascade,
    name text not null,
    fields text not null,                     -- as JSON
    approverIds text not null,                -- as JSON
    rule text not null,
    attachments integer not null,
    archivedAt text
  ) strict;
  create index typesOfOrganization on approvalTypes (organizationId);

  -- Each has the id of the message that asks. They stay on record when it is deleted.
  create table approvals (
    id text primary key references messages (id) on delete cascade deferrable initially deferred,
    organizationId text not null references organizations on delete cascade,
    requesterId text not null references memberships on delete cascade,
    title text not null,
    typeKind text not null,
    typeId text references approvalTypes (id) on delete set null,
    typeName text not null,
    state text not null default 'waiting',
    rule text not null,
    fields text not null,                     -- filled in, as JSON
    version integer not null default 1,
    suggestedById text references memberships on delete set null,
    suggestedFrom text,
    suggestedTo text,
    suggestedNote text,
    createdAt text not null,                  -- no two of an organization at once: pages of the record go on from it
    decidedAt text,
    unique (organizationId, createdAt)
  ) strict, without rowid;
  create index approvalsOfRequester on approvals (requesterId, createdAt);
  create table approvers (
    approvalId text not null references approvals on delete cascade,
    place integer not null,
    membershipId text not null references memberships on delete cascade,
    organizationId text not null references organizations on delete cascade,
    answer text,                              -- approved, declined, changes, dates
    reason text,
    answeredAt text,
    primary key (approvalId, place),
    unique (approvalId, membershipId)
  ) strict, without rowid;
  create index approvalsToAnswer on approvers (membershipId, answer);
  create table approvalEvents (
    rowKey integer primary key,
    approvalId text not null references approvals on delete cascade,
    organizationId text not null references organizations on delete cascade,
    kind text not null,
    actorId text references memberships on delete set null,
    reason text,
    at text not null
  ) strict;
  create index eventsOfApproval on approvalEvents (approvalId);`,
  'how often a request has changed': `alter table approvals add column revision integer not null default 0;`,
};
