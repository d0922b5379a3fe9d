/**
 * Holds the SQL that builds the tables for files, as named steps that rest on each other and have
 * to run in this order, each of them once: later ones alter, copy or rename what earlier ones
 * created. The step for records of any area rebuilds `fileCarriers`: a row with `ticketId` t1
 * becomes area `tickets` and place t1, one without gets `chat` and its conversation. The old check
 * left exactly one of the two set, so `placeId` is never null there. Since `placeId` references no
 * table, deleting a ticket or conversation no longer removes these rows by itself;
 * `dropCarriersIn` does that.
 */
export const fileTables = {
  'files that people open': `
  create table fileRecords (                 -- the stored files that people can open
    id text primary key references files on delete cascade,
    organizationId text not null references organizations on delete cascade,
    uploadedById text references memberships on delete set null,      -- null: it came with an e-mail
    scan text not null default 'not_scanned'
  ) strict, without rowid;
  create table filePictures (                 -- how it is shown: pictures written anew by us
    fileId text not null references fileRecords on delete cascade,
    size text not null,                       -- thumbnail, view, full
    pictureId text not null,                  -- a stored file of its own
    primary key (fileId, size)
  ) strict, without rowid;
  create table fileCarriers (                 -- what it can be read with
    fileId text not null references fileRecords on delete cascade,
    carrierId text not null,                  -- a ticket's message, a reply that waits, a chat message
    organizationId text not null references organizations on delete cascade,
    ticketId text references tickets (id) on delete cascade,
    conversationId text references conversations on delete cascade,
    primary key (fileId, carrierId),
    check ((ticketId is null) <> (conversationId is null))
  ) strict, without rowid;
  create index filesOfCarrier on fileCarriers (carrierId);
  create index filesOfTicket on fileCarriers (ticketId);
  create index filesOfConversation on fileCarriers (conversationId);`,

  'files in pieces and temporary links': `
  create table fileArrivals (                 -- files that still come in pieces
    fileId text primary key references files on delete cascade,
    organizationId text not null references organizations on delete cascade,
    membershipId text not null references memberships on delete cascade,      -- who sends it
    pieces integer not null,                  -- how many are here
    received integer not null,                -- bytes
    changedAt text not null,
    failed integer not null default 0         -- the rest will not come
  ) strict, without rowid;
  create table tempLinks (                    -- large files that anybody with the link can download for a while
    id text primary key,                      -- also of the stored file, which goes before the link does
    organizationId text not null references organizations on delete cascade,
    createdById text references memberships on delete set null,
    key text not null unique,                 -- of its public page
    name text not null,
    size integer not null,
    minutes integer not null default 1440,
    expiresAt text,                           -- null until the file is there
    downloads integer not null default 0,
    messageId text references messages (id) on delete cascade     -- that it came with
  ) strict, without rowid;
  create index linksOfMessage on tempLinks (messageId);`,

  'when a file was let go': `alter table fileRecords add column releasedAt text;     -- when something that carried it last let go of it`,

  // Each area says itself who reads what goes with its records.
  'files go with records of any area': `
  create table carriers (
    fileId text not null references fileRecords on delete cascade,
    carrierId text not null,                  -- the record that the file goes with
    organizationId text not null references organizations on delete cascade,
    area text not null,                       -- the record's, which says who reads the file
    placeId text not null,                    -- where the record stands: its ticket, its conversation
    primary key (fileId, carrierId)
  ) strict, without rowid;
  insert into carriers select fileId, carrierId, organizationId,
    iif(ticketId is null, 'chat', 'tickets'), coalesce(ticketId, conversationId) from fileCarriers;
  drop table fileCarriers;
  alter table carriers rename to fileCarriers;
  create index filesOfCarrier on fileCarriers (carrierId);
  create index filesInPlace on fileCarriers (placeId);`,

  'uploads that broke off': `
  alter table fileArrivals add column quiet integer not null default 0;        -- nothing comes at the moment
  alter table fileRecords add column picturesDue integer not null default 0;   -- they were not made yet`,

  'films and what programs make of files': `
  create table films (                        -- what is inside of films and sounds
    fileId text primary key references fileRecords on delete cascade,
    format text not null,                     -- the container, as ffmpeg calls it; empty: it is none
    hasPictures integer not null,             -- it is more than a sound
    needsCopy integer not null,               -- browsers do not play it as it is
    durationMs integer
  ) strict, without rowid;
  create table fileCopies (                   -- what programs make; the result is in filePictures
    fileId text not null references fileRecords on delete cascade,
    copy text not null,                       -- film, pdf
    state text not null,                      -- waiting, ready, failed
    askedAt text not null,
    tries integer not null default 0,
    primary key (fileId, copy)
  ) strict, without rowid;
  create index waitingCopies on fileCopies (copy, state, askedAt);`,

  'copies of files in the CRM': `alter table fileRecords add column crmUrl text;     -- where it lies there`,

  'what speakers wrote under their slides': `
  create table speakerNotes (
    fileId text primary key references fileRecords on delete cascade,
    notes text not null                       -- one for each slide that shows, as JSON
  ) strict, without rowid;`,

  'files of an organization': `create index fileRecordsOfOrganization on fileRecords (organizationId);`,

  'the language of a voice note': `alter table fileRecords add column spoken text;`,

  'how many pages a scan has': `alter table fileRecords add column pages integer;     -- null: one, or no scan`,

  // They lay apart before. Uploads that were on their way begin anew.
  'pieces of a file lie in one': `update fileArrivals set pieces = 0, received = 0;`,

  'parts of links’ files': `
  alter table tempLinks add column partBytes integer not null default 0; -- fetched beside the beginnings that count as downloads`,
};
