/*
 * Adds the columns in which meetings and their summaries remember how far notes, summary, tasks
 * and board have come. Each entry is a named step of SQL.
 */
import type { TableChanges } from '#server/core/database.ts';

/**
 * The defaults suit existing rows: lines count from 0, so `notedTo` -1 means none noted; '[]' and
 * '{}' parse as JSON; `tasksMade` 0 equals no drafts, which lets `draftTasks` begin.
 */
export const summaryTables: TableChanges = {
  'how far Sibbo has come with a meeting': `
  alter table meetings add column notedTo integer not null default -1;    -- the last line that its notes know
  alter table meetings add column notesDueAt text;                       -- when it looks for new lines
  alter table meetings add column notesWorkId text;
  alter table meetings add column summaryWorkId text;
  alter table meetingSummaries add column taken text not null default '[]';   -- what became tasks, as JSON
  alter table meetingSummaries add column tasksMade integer not null default 0;`,
  'the board of a meeting': `
  alter table meetings add column boardId text references boards on delete set null;
  alter table meetings add column boardPlaceId text references conversations on delete set null;   -- where it was shared`,
  'which summary its host has read': `
  alter table meetingSummaries add column revision integer not null default 0;`,
  'how Sibbo lays out the board of a meeting': `
  alter table meetings add column boardWorkId text;`,
  'tasks of a meeting in the CRM': `
  alter table meetingSummaries add column crmCards text not null default '{}';    -- by promise, as JSON`,
};
