/*
 * Defines the tables for calls, the people in them, their devices and the assistant's pages.
 * Deleting a conversation or an organization deletes its calls and whatever hangs on them, while a
 * deleted membership only empties `startedById`. Any number of ended calls can belong to a
 * conversation, but only one running call. Devices that leave keep their row and get a reason in
 * `gone`; a deleted session takes its rows along, and by the missing row the rooms recognize a
 * page that was signed out.
 */
import type { TableChanges } from '#server/core/database.ts';

/**
 * A person has one row per call in callMembers, but one in callDevices for each time a device
 * comes. With autoincrement a deleted id is not used again, so a place in a room never passes to
 * someone else. callAssistants counts by itself, so both tables can have an id 1; the rooms keep
 * them apart as 1 and -1.
 */
export const callTables: TableChanges = {
  calls: `
    create table calls (
      id text primary key,
      organizationId text not null references organizations on delete cascade,
      conversationId text not null references conversations on delete cascade,
      startedById text references memberships on delete set null,
      startedAt text not null,
      answeredAt text,
      endedAt text,
      reason text,
      mergedIntoId text references calls on delete set null,
      presenting text,                      -- CallPresenting as JSON
      talking integer not null default 0,   -- how many are in it
      quietSince text,                      -- since when nobody rings and nobody talks with anybody
      changes integer not null default 0    -- how often it has changed
    ) strict;
    create unique index runningCalls on calls (conversationId) where endedAt is null;
    create table callMembers (              -- everyone who was rung or came
      callId text not null references calls on delete cascade,
      membershipId text not null references memberships on delete cascade,
      organizationId text not null references organizations on delete cascade,
      state text not null,
      addedById text references memberships on delete set null,   -- who rang them, where that was not who began
      ringsUntil text,
      held integer not null default 0,
      primary key (callId, membershipId)
    ) strict;
    create index callsOfMember on callMembers (membershipId, state);
    create table callDevices (              -- each time that a device comes to a call
      id integer primary key autoincrement, -- who comes later has a higher one
      callId text not null references calls on delete cascade,
      membershipId text not null references memberships on delete cascade,
      organizationId text not null references organizations on delete cascade,
      sessionId text not null references sessions on delete cascade,
      keyHash text not null unique,         -- the key itself is never stored
      gone text,                            -- why it is not in the call any more: moved, left
      sound text,                           -- what it last told of its sound and its video, as JSON
      video text
    ) strict;
    create index devicesOfCall on callDevices (callId, membershipId);
    create index callDevicesOfSession on callDevices (sessionId);`,
  'the assistant in the rooms of calls': `
    create table callAssistants (           -- pages of this server that listen there in people's place
      id integer primary key autoincrement,
      callId text not null references calls on delete cascade,
      keyHash text not null unique,
      gone text                             -- left
    ) strict;
    create index assistantsOfCall on callAssistants (callId);`,
};
