/*
 * Lists the SQL that builds the SQLite tables of presentations, in steps that each have a name.
 * The first step creates the tables and indexes, and the later ones add to them or alter them, so
 * they work only in the order in which they stand. Around a row in presentations hang its state,
 * its invitations, the members who follow, the pages in the room and who may speak there. These
 * refer to it with on delete cascade, so deleting a presentation takes them along.
 */
import type { TableChanges } from '#server/core/database.ts';

/**
 * A code is unique only among presentations whose endedAt is null: once one has ended, another may
 * use the same codeHash, while a linkHash stays taken as long as its row exists. Losing the file
 * only empties fileId, but losing the presenter's membership deletes the presentation. With
 * autoincrement, the id of a deleted place is not given out again, so a higher id still means a
 * later arrival. After the second step, leave to speak hangs on the identity in the room and no
 * longer on one place.
 */
export const presentationTables: TableChanges = {
  presentations: `
    create table presentations (
      id text primary key,
      organizationId text not null references organizations on delete cascade,
      presenterId text not null references memberships on delete cascade,
      fileId text references files on delete set null,
      title text not null,
      code text not null,                       -- sealed, like the key of its link: both are told again
      codeHash text not null,
      link text not null,
      linkHash text not null unique,
      openMic integer not null default 0,       -- everyone in the room may speak
      startedAt text not null,
      heardAt text not null,                    -- when the presenter's page last told that it is there
      endedAt text
    ) strict;
    create unique index codesInUse on presentations (codeHash) where endedAt is null;
    create index presentationsOfPresenters on presentations (presenterId) where endedAt is null;
    create table presentationStates (           -- while they run
      presentationId text primary key references presentations on delete cascade,
      state text not null                       -- PresentationState as JSON, sent as it stands
    ) strict;
    create table presentationInvitations (      -- everyone who was invited, by name or with a channel
      presentationId text not null references presentations on delete cascade,
      membershipId text not null references memberships on delete cascade,
      remindedAt text,
      primary key (presentationId, membershipId)
    ) strict;
    create table presentationViewers (          -- members who follow, each with a key of their own
      keyHash text primary key,
      presentationId text not null references presentations on delete cascade,
      membershipId text not null references memberships on delete cascade,
      sessionId text not null references sessions on delete cascade
    ) strict, without rowid;
    create index presentationViewersBySession on presentationViewers (sessionId);
    create table presentationPlaces (           -- pages in the room, where that needs no media service
      id integer primary key autoincrement,     -- who comes later has a higher one
      presentationId text not null references presentations on delete cascade,
      keyHash text not null unique,
      identity text not null,
      name text not null,
      sessionId text references sessions on delete cascade,     -- null for guests
      maySpeak integer not null,
      gone text                                 -- moved: to another page; left: nobody listens there; ended: they may not come any more
    ) strict;
    create index placesOfPresentation on presentationPlaces (presentationId);
    create index presentationPlacesBySession on presentationPlaces (sessionId);`,
  'speakers by name': `
    create table presentationSpeakers (         -- whom the presenter let speak, or not, by name
      presentationId text not null references presentations on delete cascade,
      identity text not null,                   -- in the room
      maySpeak integer not null,
      primary key (presentationId, identity)
    ) strict, without rowid;
    alter table presentationPlaces drop column maySpeak;`,
  'what the assistant does': `
    alter table presentations add column sibbo text;            -- live, paused`,
};
