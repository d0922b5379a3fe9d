export const ticketTables = [
  `create table tickets (
    id text primary key,
    organizationId text not null references organizations,
    number integer not null,
    subject text not null,
    status text not null default 'needs_reply',
    priority text not null default 'normal',
    automatic integer not null default 0,     -- filed as automatic mail
    internal integer not null default 0,      -- made by the team, without an e-mail
    assigneeId text references memberships,
    draftBy text,                             -- who wrote the reply that waits to be checked
    snoozedUntil text,
    deletedAt text,
    createdAt text not null,
    unique (organizationId, number)
  ) strict;
  create index ticketsOfAssignee on tickets (assigneeId);
  create table inboxWhose (
    membershipId text primary key references memberships on delete cascade,
    organizationId text not null references organizations,
    whose text not null,
    people text not null,                     -- ids of memberships, as JSON
    unassigned integer not null
  ) strict, without rowid;`,
];
