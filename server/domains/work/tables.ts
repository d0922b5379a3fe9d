/*
 * Lays out how tasks are stored, as named pieces of SQL. The second piece alters a table that the
 * first creates, so their order has to stay. Deleting a meeting takes its tasks along and deleting
 * a task its steps, while deleting an assignee's membership only leaves the task without one.
 */
import type { TableChanges } from '#server/core/database.ts';

/**
 * SQLite takes nulls as different in a unique constraint, so one maker can have many tasks without
 * a clientKey but only one for each key. Two makers may use the same key.
 */
export const workTables: TableChanges = {
  'tasks and their steps': `
  create table taskMeetings (                 -- meetings that tasks came from
    id text primary key,
    organizationId text not null references organizations on delete cascade,
    at text
  ) strict, without rowid;
  create table tasks (
    rowKey integer primary key,
    id text not null unique,
    organizationId text not null references organizations on delete cascade,
    title text not null,
    status text not null default 'open',      -- draft, open, done
    assigneeId text references memberships on delete set null,
    createdById text not null references memberships on delete cascade,
    meetingId text references taskMeetings on delete cascade,
    clientId text,                            -- in the CRM
    clientName text,
    clientKey text,                           -- a task sent twice is stored once
    createdAt text not null,
    doneAt text,
    unique (createdById, clientKey)
  ) strict;
  create index tasksOfAssignee on tasks (assigneeId, status);
  create index tasksOfMeeting on tasks (meetingId) where meetingId is not null;
  create index tasksByMaker on tasks (createdById, createdAt);
  create table taskSteps (
    rowKey integer primary key,               -- in their order
    id text not null unique,
    taskId text not null references tasks (id) on delete cascade,
    organizationId text not null references organizations on delete cascade,
    text text not null,
    done integer not null default 0,
    dueOn text
  ) strict;
  create index stepsOfTask on taskSteps (taskId);`,
  'how often a task has changed': `alter table tasks add column revision integer not null default 0;`,
};
