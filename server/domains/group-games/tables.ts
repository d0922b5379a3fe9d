/*
 * Holds the SQL for stored games and trivia questions, as schema changes keyed by a description.
 * The second change alters a table that the first creates, so their order matters. A game row
 * shares its id with its invitation message and goes when that message is deleted.
 */
import type { TableChanges } from '#server/core/database.ts';

/**
 * The reference to messages is checked only at commit, so a game may be inserted before its
 * message within one transaction. SQLite lets a unique index hold many nulls, so questions without
 * a clientKey do not collide, while a repeated key within one organization is refused.
 */
export const groupGameTables: TableChanges = {
  'group games and the questions of Vavado Trivia': `
  -- Each has the id of the message that invites to it.
  create table groupGames (
    id text primary key references messages (id) on delete cascade deferrable initially deferred,
    organizationId text not null references organizations on delete cascade,
    kind text not null,
    options text not null,                      -- as JSON
    hostId text not null references memberships on delete cascade,
    players text not null,                      -- membership ids in the order of joining, as JSON
    life text not null default 'open',          -- open, playing, finished
    outcome text,
    phase text not null default '',
    phaseCount integer not null default 0,
    phaseVersion integer not null default 0,    -- the version with which the phase began
    endsAt text,                                -- when the phase ends
    state text,                                 -- as JSON, in the form of its kind; null before it begins
    version integer not null default 0
  ) strict;
  create index groupGamesGoingOn on groupGames (organizationId) where life <> 'finished';
  create index groupGamesOfKind on groupGames (organizationId, kind);

  create table triviaQuestions (
    id text primary key,
    organizationId text not null references organizations on delete cascade,
    question text not null,
    answers text not null,                      -- four, as JSON
    correct integer not null,                   -- which of them is right, from 0
    createdAt text not null
  ) strict;
  create index triviaQuestionsOf on triviaQuestions (organizationId, createdAt);`,
  'a trivia question that is sent twice is there once': `
  alter table triviaQuestions add column clientKey text;
  create unique index triviaQuestionKeys on triviaQuestions (organizationId, clientKey);`,
};
