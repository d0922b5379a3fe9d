/*
 * Lays out the SQLite tables in which a meeting goes from sound to summary, as named steps that
 * build on each other. Sound comes in as rows of `meetingPieces`, its words become `meetingLines`,
 * and `writtenSound` remembers which stretches of which piece already stand there. Pauses, notes,
 * the summary, troubles and listenings hang on the meeting's row by its id and are declared to go
 * when it is deleted. Later steps alter or copy from what earlier ones made, so they work only in
 * the order in which they stand.
 */
import type { TableChanges } from '#server/core/database.ts';

/**
 * Null counts as different from null in a unique key, so a host may have many meetings without a
 * `clientKey`. Columns added later are either nullable or have a default, because rows that exist
 * already must get a value. `writtenSound` is filled before `writtenMs` is dropped, as nothing
 * could be copied afterwards: a waiting piece with 4000 there becomes the stretch from 0 to 4000
 * in passage 0. Ids of `listeningSessions` are never used twice, thanks to `autoincrement`, so the
 * highest one is the latest even after deletions.
 */
export const meetingTables: TableChanges = {
  'meetings that Sibbo takes notes of': `
  create table meetings (
    id text primary key,
    organizationId text not null references organizations on delete cascade,
    hostId text not null references memberships on delete cascade,
    source text not null default 'in_person',
    clientKey text,                           -- a meeting begun twice is there once
    placeKind text,                           -- where its summary goes: channel, chat
    placeId text references conversations on delete set null,
    announcement text not null,
    announcedAt text,                         -- what was recorded counts from here
    createdAt text not null,
    endedAt text,                             -- up to here, whenever that became known
    endedBy text,                             -- host, silence, max_length, call_ended
    heardAt text,                             -- when the latest words were said
    pieceAt text,                             -- when sound came last
    goingOnAt text,                           -- when its recorder last told that it records
    timeZone text,
    startCheck text,                          -- as JSON
    billedMinutes integer,
    summaryStatus text not null default 'none',
    audioDeletedAt text,
    transcriptDeletedAt text,
    postedAt text,
    postedMessageId text,
    hiddenFromDay integer not null default 0,
    unique (hostId, clientKey)
  ) strict, without rowid;
  create index meetingsOfHost on meetings (hostId, createdAt);
  create table meetingPauses (
    rowKey integer primary key,
    meetingId text not null references meetings on delete cascade,
    fromAt text not null,
    toAt text,
    pausedById text not null,
    pausedVia text not null,                  -- button, voice
    resumedById text,
    resumedVia text
  ) strict;
  create index pausesOfMeeting on meetingPauses (meetingId);
  create table meetingPieces (                -- its sound, in the pieces in which it came
    meetingId text not null references meetings on delete cascade,
    seq integer not null,
    state text not null,                      -- waiting: to be written down; written, dropped, failed
    fileId text references files on delete set null,
    type text not null,
    fromAt text not null,                     -- when it was recorded
    toAt text not null,
    seconds real not null,
    writtenMs integer not null default 0,     -- so much of it stands in the transcript
    failures integer not null default 0,
    notBefore text,
    error text,
    reason text,
    failedAt text,
    primary key (meetingId, seq)
  ) strict, without rowid;
  create index waitingPieces on meetingPieces (meetingId) where state = 'waiting';
  create table meetingLines (                 -- what was said
    meetingId text not null references meetings on delete cascade,
    seq integer not null,                     -- its name in the meeting; later ones may have been said before it
    at text not null,                         -- when it was said
    pieceSeq integer not null,
    text text not null,
    label text not null,                      -- Speaker, Speaker 2
    personId text references memberships on delete set null,
    sample integer not null default 0,
    primary key (meetingId, seq)
  ) strict, without rowid;
  create index linesByTime on meetingLines (meetingId, at);
  create table meetingNotes (                 -- what Sibbo writes while it listens
    meetingId text not null references meetings on delete cascade,
    n integer not null,
    label text not null,
    text text not null,
    lineSeq integer,
    at text not null,
    sample integer not null default 0,
    primary key (meetingId, n)
  ) strict, without rowid;
  create table meetingSummaries (
    meetingId text primary key references meetings on delete cascade,
    id text not null unique,
    status text not null default 'draft',     -- draft, approved
    body text not null,                       -- this and the lists as JSON
    numbers text not null default '[]',
    promises text not null default '[]',
    clients text not null default '[]',
    moments text not null default '[]',       -- the lines of the transcript that its points lead to
    engine text not null,
    sample integer not null,
    editedByHost integer not null default 0,
    approvedAt text,
    createdAt text not null
  ) strict, without rowid;
  create table meetingTroubles (              -- notes and summaries that wait for the engine, or were given up
    meetingId text not null references meetings on delete cascade,
    kind text not null,                       -- notes, summary
    reason text,
    error text not null,
    attempts integer not null,
    since text not null,
    nextTryAt text,                           -- null: given up
    primary key (meetingId, kind)
  ) strict, without rowid;`,
  'what became of a spoken command': `
  alter table meetings add column toldCommand text;     -- until the recorder has heard it`,
  'whose a piece of sound is': `
  alter table meetingPieces add column device text;     -- several may record one meeting, each with numbers of its own
  alter table meetingPieces add column sentSeq integer;     -- its number there
  alter table meetingPieces add column doubleSeconds real not null default 0;     -- so much of it others have recorded, too
  alter table meetingPieces add column speaker text;     -- in calls each piece is of one person
  alter table meetingPieces add column speakerId text references memberships on delete set null;
  alter table meetingLines add column toAt text;     -- when its words ended
  alter table meetings add column speakersTo integer not null default -1;     -- the last line of which it was asked who said it`,
  'Sibbo in calls and presentations': `
  create table listenings (
    meetingId text primary key references meetings on delete cascade,
    callId text references calls on delete cascade,
    presentationId text references presentations on delete cascade,
    listen text not null,                     -- app: the host's own device; server
    quietSince text,                          -- whoever listens has told that it has stopped
    awaitsWord integer not null default 1     -- everybody has to hear that it listens, before it does
  ) strict, without rowid;
  create index listeningsOfCall on listenings (callId);
  create index listeningsOfPresentation on listenings (presentationId);
  create table listeningSessions (            -- each time that a device begins to listen; the latest one counts
    id integer primary key autoincrement,
    meetingId text not null references meetings on delete cascade,
    session text not null unique,
    startedAt text not null,
    endedAt text
  ) strict;
  create index sessionsOfListening on listeningSessions (meetingId);`,
  'what was written down at once': `
  create table writtenSound (                 -- the parts of pieces that stand in the transcript
    meetingId text not null references meetings on delete cascade,
    seq integer not null,                     -- of the piece
    fromMs integer not null,
    toMs integer,                             -- null: its end
    passage integer not null,                 -- went to the speech engine as one
    primary key (meetingId, seq, fromMs)
  ) strict, without rowid;
  insert into writtenSound select meetingId, seq, 0, writtenMs, 0 from meetingPieces where writtenMs > 0 and state = 'waiting';
  alter table meetingPieces drop column writtenMs;
  alter table meetingLines add column passage integer;`,
  'on which device a meeting was paused and ended': `
  alter table meetingPauses add column pausedOn text;     -- where that records it
  alter table meetings add column endedOn text;`,
  'until when a page of the server listened': `
  alter table listeningSessions add column seenAt text;     -- others tell themselves what they have heard`,
  'when a piece of sound came': `
  alter table meetingPieces add column cameAt text;     -- missing in those of an earlier version`,
  'pauses that nobody pressed': `
  alter table meetingPauses add column byItself integer not null default 0;     -- its device stopped; others may have gone on`,
  'pages of the server that listen while that starts anew': `
  alter table listenings add column pageHash text;     -- of the key of its page, until that has sent everything
  create unique index pagesOfListenings on listenings (pageHash) where pageHash is not null;
  alter table meetingPauses add column noticedAt text;     -- nobody listened any more, and it was known only then: what was heard before counts`,
  'a mark that is pressed again': `alter table meetingNotes add column clientKey text;`,
};
