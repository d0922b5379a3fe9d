/**
 * Holds the SQL that builds the mail tables step by step, each script under a name that tells what
 * it brings. Later scripts alter, copy or drop what earlier ones made, so they work only in this
 * order, and running one twice fails on tables or columns that exist already. What a table looks
 * like in the end is therefore the sum of several entries: `mailboxes` starts in the first and
 * gains columns in many others. Rows tie these tables to organizations, memberships, tickets and
 * ticket messages, which have to exist elsewhere in the database.
 */
export const mailTables = {
  'mailboxes and their e-mails': `
  create table mailboxes (
    id text primary key,
    organizationId text not null references organizations on delete cascade,
    name text not null,
    address text not null,                    -- in lower case
    status text not null default 'working',   -- working, failing, paused, pending_approval
    lastError text,
    inbound text not null default 'imap',     -- imap, forwarding
    connection text not null default 'password',
    imap text,                                -- server settings as JSON, never with a password
    smtp text,
    access text not null default 'team',      -- chosen: only the people below see its tickets
    signature text,
    maxEmailBytes integer,
    lastCheckedAt text,
    lastReceivedAt text,
    removedAt text,                           -- its tickets stay, and so does who sees them
    createdAt text not null
  ) strict;
  create unique index mailboxAddresses on mailboxes (organizationId, address) where removedAt is null;
  create table mailboxPeople (
    mailboxId text not null references mailboxes on delete cascade,
    membershipId text not null references memberships on delete cascade,
    organizationId text not null references organizations on delete cascade,
    primary key (mailboxId, membershipId)
  ) strict, without rowid;

  create table emails (                       -- the ticket messages that mail servers know
    mailboxId text not null references mailboxes on delete cascade,
    messageId text not null,                  -- their Message-ID, without the angle brackets
    organizationId text not null references organizations on delete cascade,
    ticketMessageId text not null references ticketMessages (id) on delete cascade,
    primary key (mailboxId, messageId)        -- so each is stored once
  ) strict, without rowid;
  create index emailsByMessageId on emails (organizationId, messageId);
  create index emailOfMessage on emails (ticketMessageId);`,

  'mailbox passwords': `
  alter table mailboxes add column fromSettings integer not null default 0;
  create table mailPasswords (
    mailboxId text not null references mailboxes on delete cascade,
    way text not null,                        -- imap, smtp
    sealed text not null,
    primary key (mailboxId, way)
  ) strict, without rowid;`,

  'file links of e-mails': `
  create table emailFileLinks (              -- in place of files that are too large for their e-mail
    ticketMessageId text primary key references ticketMessages (id) on delete cascade,
    key text not null unique,
    expiresAt text not null,
    withdrawn integer not null default 0
  ) strict, without rowid;`,

  'protected e-mails': `
  create table lockedEmails (                 -- of which the customer gets only a link
    ticketMessageId text primary key references ticketMessages (id) on delete cascade,
    key text not null unique,
    subject text not null,
    password text not null,                   -- hashed
    days integer not null,                    -- how long the link works, from when the e-mail goes
    expiresAt text not null,
    withdrawn integer not null default 0,
    wrong integer not null default 0,         -- passwords since the last right one
    openedAt text
  ) strict, without rowid;`,

  'signatures of people': `
  create table signatures (
    membershipId text primary key references memberships on delete cascade,
    organizationId text not null references organizations on delete cascade,
    fields text not null,                     -- as JSON
    at text not null
  ) strict, without rowid;
  create index signaturesOfOrganization on signatures (organizationId, at);
  create table logos (
    id text primary key,
    organizationId text not null references organizations on delete cascade,
    type text not null,                       -- png, jpeg
    width integer not null,
    height integer not null,
    content blob not null,
    at text not null,
    endedAt text                              -- since then another one is shown, or none
  ) strict;
  create index logoOfOrganization on logos (organizationId) where endedAt is null;`,

  'inboxes on mail servers': `
  create table takenMails (                   -- so that none is taken twice, also when its ticket is gone
    mailboxId text not null references mailboxes on delete cascade,
    mark text not null,
    primary key (mailboxId, mark)
  ) strict, without rowid;
  create table mailPlaces (                   -- how far the inbox on the mail server has been read
    mailboxId text primary key references mailboxes on delete cascade,
    uidValidity text not null,                -- another one when the server has numbered the e-mails anew
    lastUid integer not null,
    since text not null                       -- what came before is not ours
  ) strict, without rowid;
  create table waitingMails (                 -- found there, and not taken in yet
    mailboxId text not null references mailboxes on delete cascade,
    uid integer not null,
    tries integer not null default 0,
    at text not null,                         -- when it is its turn
    primary key (mailboxId, uid)
  ) strict, without rowid;`,

  'who gets the new tickets of a mailbox': `
  alter table mailboxes add column assignment text;       -- as JSON; null: as the organization has it`,

  'one-time codes': `
  create table oneTimeCodes (                 -- that came by e-mail, for as long as they are valid
    id text primary key,
    organizationId text not null references organizations on delete cascade,
    mailboxId text not null references mailboxes on delete cascade,
    ticketMessageId text not null references ticketMessages (id) on delete cascade,
    company text not null,
    code text not null,
    sender text not null,
    at text not null,
    expiresAt text not null
  ) strict;
  create index codesByTime on oneTimeCodes (organizationId, expiresAt);
  create index codesOfMessage on oneTimeCodes (ticketMessageId);
  create table clearedCodes (                 -- each person clears their own bar
    codeId text not null references oneTimeCodes on delete cascade,
    membershipId text not null references memberships on delete cascade,
    primary key (codeId, membershipId)
  ) strict, without rowid;
  create table codePreferences (
    membershipId text primary key references memberships on delete cascade,
    eraseOnClear integer not null
  ) strict, without rowid;`,

  'mailboxes that people connect themselves': `
  alter table mailboxes add column addedById text references memberships;
  alter table mailboxes add column consentId text references consents on delete set null;
  alter table mailboxes add column forwardTo text;        -- where the provider of its mail passes it on to us
  create unique index forwardingAddresses on mailboxes (forwardTo) where forwardTo is not null;
  create table mailboxRequests (              -- of those who need an approval
    mailboxId text primary key references mailboxes on delete cascade,
    organizationId text not null references organizations on delete cascade,
    requestedById text not null references memberships,
    requestedAt text not null,
    access text not null,                     -- what they asked for
    people text not null,                     -- besides them, as JSON
    approvedAt text,
    declined integer not null default 0,
    reason text,                              -- why
    pausedForLeaver integer not null default 0
  ) strict, without rowid;
  create table keptMails (                    -- passed on to us while the mailbox was paused
    id integer primary key,
    mailboxId text not null references mailboxes on delete cascade,
    source blob not null,
    at text not null
  ) strict;
  create index keptMailsOfMailbox on keptMails (mailboxId);`,

  'several folders on mail servers': `
  create table folderPlaces (
    mailboxId text not null references mailboxes on delete cascade,
    folder text not null,                     -- inbox, sent
    uidValidity text not null,                -- another one when the server has numbered the e-mails anew
    lastUid integer not null,
    since text not null,                      -- what came before is not ours, unless somebody brings it in
    olderUid integer,                         -- the first number that was free then; null: only the times tell
    broughtUid integer,                       -- what came before is here from this number on; null: none of it
    primary key (mailboxId, folder)
  ) strict, without rowid;
  insert into folderPlaces (mailboxId, folder, uidValidity, lastUid, since)
    select mailboxId, 'inbox', uidValidity, lastUid, since from mailPlaces;
  drop table mailPlaces;
  alter table folderPlaces rename to mailPlaces;
  create table waitingInFolders (
    mailboxId text not null references mailboxes on delete cascade,
    folder text not null,
    uid integer not null,
    tries integer not null default 0,
    at text not null,
    primary key (mailboxId, folder, uid)
  ) strict, without rowid;
  insert into waitingInFolders select mailboxId, 'inbox', uid, tries, at from waitingMails;
  drop table waitingMails;
  alter table waitingInFolders rename to waitingMails;

  -- Another name of the message: its mail server gave it one, or it is that of a short e-mail about it.
  alter table emails add column alias integer not null default 0;`,

  'work on mail servers': `
  alter table mailboxes add column housekeeping text;     -- as JSON: what differs from the usual
  alter table mailboxes add column quota text;            -- as JSON, as the mail server tells it
  create table serverMails (                  -- where the e-mails that were taken in lie on their mail server
    id integer primary key,
    mailboxId text not null references mailboxes on delete cascade,
    ticketMessageId text unique,              -- which may have been erased, while the server is still to hear of it
    folder text not null,                     -- inbox, sent, moved
    uidValidity text,
    uid integer,                              -- null: its Message-ID finds it
    messageId text,
    mark text,
    at text not null
  ) strict;
  create index serverMailsByAge on serverMails (mailboxId, at);
  create table serverWork (
    id integer primary key,
    mailboxId text not null references mailboxes on delete cascade,
    action text not null,                     -- seen, move, trash, copy
    mailId integer references serverMails on delete cascade,
    ticketId text,                            -- that was deleted: restoring it calls this off
    email text,                               -- of which a copy goes to Sent, as JSON
    tries integer not null default 0,
    at text not null                          -- when it is its turn
  ) strict;
  create index dueServerWork on serverWork (mailboxId, at);
  create unique index serverWorkOnce on serverWork (mailId, action);
  create index serverWorkOfTicket on serverWork (ticketId) where ticketId is not null;`,

  'e-mail from before a mailbox was connected': `
  create table olderMail (
    mailboxId text primary key references mailboxes on delete cascade,
    measuring integer not null default 0,
    error text,
    count integer,
    sentCount integer,
    bytes integer,
    sentBytes integer,
    storeBytes integer,                       -- of what would be stored as files
    sentStoreBytes integer,
    state text not null default 'none',       -- of bringing it in
    done integer not null default 0,
    total integer,
    folder text,                              -- that is being brought in
    historyError text
  ) strict, without rowid;
  create table namedMails (                   -- that e-mails refer to, and that may come later than those
    mailboxId text not null references mailboxes on delete cascade,
    messageId text not null,
    ticketId text not null references tickets (id) on delete cascade,
    primary key (mailboxId, messageId, ticketId)
  ) strict, without rowid;
  create index namedOnTicket on namedMails (ticketId);`,

  'automatic replies of mailboxes': `
  alter table mailboxes add column acknowledgement text;  -- as JSON
  create table acknowledged (                 -- who got one, and when last
    mailboxId text not null references mailboxes on delete cascade,
    address text not null,
    at text not null,
    primary key (mailboxId, address)
  ) strict, without rowid;`,

  'refused passwords': `
  alter table mailPasswords add column refusedAt text;    -- when its mail server refused it`,

  'one e-mail in several mailboxes': `
  create table placesAnew (                   -- where the e-mails that were taken in lie on their mail server
    id integer primary key,
    mailboxId text not null references mailboxes on delete cascade,
    ticketMessageId text,                     -- which may have been erased, while the server is still to hear of it
    folder text not null,                     -- inbox, sent, moved
    uidValidity text,
    uid integer,                              -- null: its Message-ID finds it
    messageId text,
    mark text,
    at text not null,
    unique (ticketMessageId, mailboxId)       -- one that went to several mailboxes lies in each
  ) strict;
  insert into placesAnew (id, mailboxId, ticketMessageId, folder, uidValidity, uid, messageId, mark, at)
    select id, mailboxId, ticketMessageId, folder, uidValidity, uid, messageId, mark, at from serverMails;
  create table workAnew (
    id integer primary key,
    mailboxId text not null references mailboxes on delete cascade,
    action text not null,                     -- seen, move, trash, copy
    mailId integer references placesAnew on delete cascade,
    ticketId text,                            -- that was deleted: restoring it calls this off
    email text,                               -- of which a copy goes to Sent, as JSON
    tries integer not null default 0,
    at text not null                          -- when it is its turn
  ) strict;
  insert into workAnew (id, mailboxId, action, mailId, ticketId, email, tries, at)
    select id, mailboxId, action, mailId, ticketId, email, tries, at from serverWork;
  drop table serverWork;
  drop table serverMails;
  alter table placesAnew rename to serverMails;
  alter table workAnew rename to serverWork;
  create index serverMailsByAge on serverMails (mailboxId, at);
  create index dueServerWork on serverWork (mailboxId, at);
  create unique index serverWorkOnce on serverWork (mailId, action);
  create index serverWorkOfTicket on serverWork (ticketId) where ticketId is not null;`,
};
