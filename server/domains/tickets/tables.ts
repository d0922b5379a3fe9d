/**
 * How many messages a ticket can have. The `rowKey` of a message is its ticket's times this, plus its place there: so a
 * ticket's messages lie side by side on the disk, and whoever finds a word in a message knows the ticket too.
 */
export const MESSAGE_ROWS = 1_000_000;

/**
 * Entries build on earlier ones, so their order matters: `draftsAnew` copies `seenRow` and
 * `savedReply`, which earlier entries added to `ticketDrafts`, and `draftsByMaker` can be created
 * again under its name because dropping the old table dropped its index. In `inboxView` the first
 * matching case wins: a deleted spam ticket stands in 'deleted', and a snoozed one that is done
 * stands in 'done'. The word indexes store no text of their own (`content = ''`), so a search
 * yields only a `rowid`, equal to `rowKey`, and the triggers must carry each insert, update and
 * delete over, or searches would go by old words.
 */
export const ticketTables = {
  'whose tickets the inbox shows': `
  create table inboxWhose (
    membershipId text primary key references memberships on delete cascade,
    organizationId text not null references organizations,
    whose text not null,
    people text not null,                     -- ids of memberships, as JSON
    unassigned integer not null
  ) strict, without rowid;`,

  'tickets and their messages': `
  drop table if exists tickets;              -- its first form only ever held demo data
  create table tickets (
    rowKey integer primary key,               -- by which the word index knows it
    id text not null unique,
    organizationId text not null references organizations on delete cascade,
    number integer not null,
    subject text not null,
    status text not null default 'needs_reply',
    automatic integer not null default 0,     -- a machine wrote it
    internal integer not null default 0,      -- made by the team, without a customer
    priority text not null default 'normal',
    categoryId text references categories on delete set null,
    mailboxId text references mailboxes,      -- it came in there; null for whatever is no e-mail
    customerName text,
    customerEmail text,
    clientId text,                            -- in the CRM
    clientName text,
    clientUrl text,
    assigneeId text references memberships on delete set null,
    waitingOn text,                           -- customer, client, member
    waitingOnId text references memberships on delete set null,     -- that member
    snoozedUntil text,                        -- null again once that time has come
    deletedAt text,
    deletedById text references memberships on delete set null,
    createdAt text not null,
    changedAt text not null,

    -- of its messages, so that lists read only this table
    lastMessageAt text not null,              -- createdAt while there are none
    messageCount integer not null default 0,
    preview text not null default '',

    -- of a chat on the organization's website
    liveChat integer not null default 0,
    hotLead integer not null default 0,
    visitorSeenAt text,
    leadReason text,                          -- why Halvo Qimo passed it to the team
    leadAt text,
    answers text not null default '[]',       -- as JSON

    -- of a message from another of the maker's apps
    product text,
    productTicket text,                       -- as JSON

    -- Each ticket stands in one view of the inbox.
    inboxView text generated always as (case
      when deletedAt is not null then 'deleted'
      when status in ('spam', 'done') then status
      when snoozedUntil is not null then 'snoozed'
      when automatic then 'automatic'
      else status
    end) virtual,
    unique (organizationId, number)
  ) strict;
  -- Holds everything that the inbox filters by, so that only the rows on the page are read.
  create index inbox on tickets (organizationId, inboxView, lastMessageAt, assigneeId, mailboxId, categoryId);
  create index ticketsOfClient on tickets (clientId) where clientId is not null;
  create table ticketNumbers (
    organizationId text primary key references organizations on delete cascade,
    last integer not null                     -- never given again, also when that ticket is erased
  ) strict, without rowid;

  create table ticketMessages (
    rowKey integer primary key,               -- see MESSAGE_ROWS
    id text not null unique,
    organizationId text not null references organizations on delete cascade,
    ticketId text not null references tickets (id) on delete cascade,
    kind text not null,                       -- in, out
    via text not null,                        -- email, chat, app, crm
    at text not null,
    subject text,
    fromName text,
    fromEmail text,
    replyTo text,                             -- where its sender wants the answer, if not there
    "to" text not null default '[]',          -- addresses, as JSON
    cc text not null default '[]',
    bcc text not null default '[]',
    authorId text references memberships on delete set null,
    byQimo integer not null default 0,
    autoReply integer not null default 0,
    sentOutside integer not null default 0,
    historic integer not null default 0,
    clientKey text,                           -- a reply sent twice is stored once
    delivery text,                            -- null while it is being sent
    deliveryError text,
    recalledAt text,
    recalledById text references memberships on delete set null,
    text text not null,
    html text                                 -- cleaned
  ) strict;
  create index messagesOfTicket on ticketMessages (ticketId, at);
  create table attachments (
    messageId text not null references ticketMessages (id) on delete cascade,
    position integer not null,
    fileId text references files on delete set null,      -- null when it was not kept
    name text not null,
    size integer not null,
    note text,                                -- why it was not kept
    inline integer not null default 0,
    primary key (messageId, position)
  ) strict, without rowid;
  create index attachmentsOfFile on attachments (fileId);
  create table messageReactions (
    messageId text not null references ticketMessages (id) on delete cascade,
    emoji text not null,
    membershipId text not null references memberships on delete cascade,
    at text not null,
    primary key (messageId, emoji, membershipId)
  ) strict, without rowid;

  create table ticketHolds (                  -- replies that wait for their time
    id text primary key,
    organizationId text not null references organizations on delete cascade,
    ticketId text not null references tickets (id) on delete cascade,
    scheduled integer not null,               -- somebody chose the time
    sendAt text not null,
    "to" text not null,
    cc text not null default '[]',
    text text not null,
    signature text,
    fileIds text not null default '[]',
    "then" text not null,                     -- the ticket's status once it has gone
    authorId text references memberships on delete set null,
    draftId text,
    clientKey text,
    at text not null
  ) strict;
  create index holdsOfTicket on ticketHolds (ticketId);
  create table ticketDrafts (
    ticketId text primary key references tickets (id) on delete cascade,
    id text not null unique,
    organizationId text not null references organizations on delete cascade,
    text text not null,
    madeBy text not null,                     -- ketto_ai, person
    edited integer not null default 0,        -- a person changed what the AI wrote
    updatedById text references memberships on delete set null,
    updatedAt text not null,
    confident integer not null default 1,
    clientRecords integer not null default 0,
    checks text not null default '[]',
    noReply integer not null default 0
  ) strict, without rowid;
  create index draftsOfOrganization on ticketDrafts (organizationId);

  create table ticketEvents (
    id text primary key,
    organizationId text not null references organizations on delete cascade,
    ticketId text not null references tickets (id) on delete cascade,
    at text not null,
    kind text not null,
    actorId text references memberships on delete set null,
    rule text,
    detail text not null                      -- as JSON
  ) strict;
  create index eventsOfTicket on ticketEvents (ticketId, at);
  create table ticketGuests (                 -- let in to one ticket of a mailbox that they do not see
    ticketId text not null references tickets (id) on delete cascade,
    membershipId text not null references memberships on delete cascade,
    organizationId text not null references organizations on delete cascade,
    byId text references memberships on delete set null,
    at text not null,
    primary key (ticketId, membershipId)
  ) strict, without rowid;
  create index ticketsOfGuest on ticketGuests (membershipId);
  create table ticketReminders (
    id text primary key,
    ticketId text not null references tickets (id) on delete cascade,
    membershipId text not null references memberships on delete cascade,
    organizationId text not null references organizations on delete cascade,
    at text not null
  ) strict;
  create index remindersOfTicket on ticketReminders (ticketId, membershipId);`,

  // Names are found by any part, in scripts without spaces too; messages by the beginnings of their words.
  'search of tickets': `
  create virtual table ticketNames using fts5 (
    subject, people, content = '', contentless_delete = 1, tokenize = 'trigram remove_diacritics 1'
  );
  create trigger nameTicket after insert on tickets begin
    insert into ticketNames (rowid, subject, people)
      values (new.rowKey, new.subject, concat_ws(' ', new.customerName, new.customerEmail, new.clientName));
  end;
  create trigger renameTicket after update of subject, customerName, customerEmail, clientName on tickets begin
    update ticketNames
      set subject = new.subject, people = concat_ws(' ', new.customerName, new.customerEmail, new.clientName)
      where rowid = new.rowKey;
  end;
  create trigger forgetTicket after delete on tickets begin
    delete from ticketNames where rowid = old.rowKey;
  end;

  create virtual table messageWords using fts5 (
    text, content = '', contentless_delete = 1, tokenize = 'unicode61 remove_diacritics 2'
  );
  create trigger readMessage after insert on ticketMessages begin
    insert into messageWords (rowid, text) values (new.rowKey, new.text);
  end;
  create trigger rereadMessage after update of text on ticketMessages begin
    update messageWords set text = new.text where rowid = new.rowKey;
  end;
  create trigger forgetMessage after delete on ticketMessages begin
    delete from messageWords where rowid = old.rowKey;
  end;`,

  // A reply that has left stays here until a mail server has taken it, so that it can be tried again.
  'replies are kept until a mail server has them': `
  alter table ticketHolds add column messageId text references ticketMessages (id) on delete cascade;
  create index holdOfMessage on ticketHolds (messageId) where messageId is not null;`,

  'replies that were stopped': `
  create table stoppedReplies (               -- taken back, or sent anew in other words
    organizationId text not null references organizations on delete cascade,
    ticketId text not null references tickets (id) on delete cascade,
    holdId text,                              -- null when it had not come yet
    stoppedById text references memberships on delete cascade,
    authorId text references memberships on delete cascade,
    clientKey text,
    at text not null
  ) strict;
  create index stoppedRepliesOfTicket on stoppedReplies (ticketId);
  create index stoppedRepliesByAge on stoppedReplies (at);`,

  // Times do not tell it: an e-mail may be read in long after it came.
  'what the customer wrote since a reply': `
  alter table ticketMessages add column automaticAnswer integer not null default 0;    -- nobody typed it
  alter table ticketHolds add column seenRow integer;      -- the ticket's last message when it was written
  alter table ticketDrafts add column seenRow integer;
  update ticketHolds set seenRow = (select max(rowKey) from ticketMessages
    where ticketMessages.ticketId = ticketHolds.ticketId and at <= ticketHolds.at);
  update ticketDrafts set seenRow = (select max(rowKey) from ticketMessages
    where ticketMessages.ticketId = ticketDrafts.ticketId and at <= updatedAt);`,

  'the newest choice of a status holds': `
  alter table tickets add column statusChosenAt text;      -- when a person chose it last, also by what they answered
  alter table ticketHolds add column keepsStatus integer not null default 0;`,

  'whether a mail server may have it': `
  alter table ticketHolds add column handedOver integer not null default 0;    -- we began to tell it
  update ticketHolds set handedOver = 1 where messageId is not null;`,

  'signatures with formatting, and blind copies': `
  alter table ticketHolds add column signatureHtml text;
  alter table ticketHolds add column bcc text not null default '[]';`,

  'the list of sent e-mails': `
  create index sentEmails on ticketMessages (organizationId, at, id)
    where kind = 'out' and via = 'email' and autoReply = 0;`,

  'where e-mails lie that came in before that was noted': `
  insert or ignore into serverMails (mailboxId, ticketMessageId, folder, messageId, at)
    select mailboxId, ticketMessageId, 'inbox', messageId, at
    from emails join ticketMessages on id = ticketMessageId where kind = 'in';`,

  'what a sender wrote before': `
  create index ticketsOfSender on tickets (organizationId, customerEmail) where customerEmail is not null;`,

  'many tickets are changed once': `
  create table bulkAnswers (                  -- for a while, for pages that never got them
    membershipId text not null references memberships on delete cascade,
    clientKey text not null,
    at text not null,
    answer text not null,                     -- as JSON
    primary key (membershipId, clientKey)
  ) strict, without rowid;
  create index bulkAnswersByAge on bulkAnswers (at);`,

  'which saved reply a draft was made from': `alter table ticketDrafts add column savedReply text;`,

  'what somebody did with tickets today': `
  alter table ticketEvents add column givenToId text references memberships on delete set null;
  create index eventsOfPerson on ticketEvents (actorId, at) where actorId is not null;`,

  'what the same customer wrote before': `
  create index ticketsOfCustomer on tickets (organizationId, lower(customerEmail), number)
    where customerEmail is not null;`,

  'what others than the team did with tickets': `
  alter table ticketEvents add column actorName text;      -- of whoever is not on the team, such as Halvo Support`,

  'what waits for a decision is found at once': `
  create index answersOfTicket on ticketMessages (ticketId, authorId) where kind = 'out' and authorId is not null;
  create index spamOfSender on tickets (organizationId, customerEmail) where status = 'spam';
  create index waitsForTeam on tickets (organizationId, lastMessageAt) where internal or waitingOn = 'member';
  create index remindersOfPerson on ticketReminders (membershipId, at);`,

  'what came from a domain': `
  create index ticketsOfDomain on tickets (organizationId, substr(customerEmail, instr(customerEmail, '@')))
    where customerEmail is not null;`,

  'what became of tickets in a week': `
  create index statusEvents on ticketEvents (organizationId, at) where kind = 'status';`,

  'what is urgent is found at once': `
  create index urgentTickets on tickets (organizationId, inboxView, lastMessageAt) where priority = 'urgent';`,

  // Without it, each look at who wrote them reads their whole text.
  'whose drafts wait': `
  create index draftsByMaker on ticketDrafts (organizationId, madeBy, id);`,

  'all tickets in the order of their messages': `
  -- Without those that were deleted. Holds what they are searched by, so that only the rows on the page are read.
  create index allTickets on tickets (organizationId, lastMessageAt, assigneeId, mailboxId, categoryId, number)
    where deletedAt is null;
  create index holdOfDraft on ticketHolds (draftId) where draftId is not null;`,

  // Otherwise SQLite takes an organization for a handful of tickets, and reads all of them to find five by their ids. These figures
  // stay as they are, so that a statement takes the same way everywhere; `analyze` would make them depend on what is there.
  'an organization has many tickets': `
  analyze sqlite_schema;                     -- makes the table
  insert into sqlite_stat1 (tbl, idx, stat) values    -- of so many rows, as many have the same first column, first two columns, …
    ('tickets', 'sqlite_autoindex_tickets_2', '1000000 100000 1'),
    ('tickets', 'inbox', '1000000 100000 100 10 10 10 10 noskipscan'),
    ('tickets', 'allTickets', '1000000 100000 100 10 10 10 10 noskipscan'),
    ('tickets', 'ticketsOfSender', '1000000 100000 10'),
    ('tickets', 'ticketsOfCustomer', '1000000 100000 10 1'),
    ('tickets', 'ticketsOfDomain', '1000000 100000 100');
  analyze sqlite_schema;                     -- reads it`,

  // Without row ids, looking up one draft compares it with others whole, their texts included: twenty times as long. Of drafts from the
  // last ten minutes nobody is told, as that table loses its rows with this one.
  'a draft is found without reading others': `
  create table draftsAnew (
    ticketId text primary key references tickets (id) on delete cascade,
    id text not null unique,
    organizationId text not null references organizations on delete cascade,
    madeBy text not null,                     -- ketto_ai, person
    edited integer not null default 0,        -- a person changed what the AI wrote
    updatedById text references memberships on delete set null,
    updatedAt text not null,
    confident integer not null default 1,
    clientRecords integer not null default 0,
    checks text not null default '[]',
    noReply integer not null default 0,
    seenRow integer,
    savedReply text,
    text text not null
  ) strict;
  insert into draftsAnew (ticketId, id, organizationId, madeBy, edited, updatedById, updatedAt, confident, clientRecords, checks,
      noReply, seenRow, savedReply, text)
    select ticketId, id, organizationId, madeBy, edited, updatedById, updatedAt, confident, clientRecords, checks,
      noReply, seenRow, savedReply, text from ticketDrafts;
  drop table ticketDrafts;
  alter table draftsAnew rename to ticketDrafts;
  create index draftsByMaker on ticketDrafts (organizationId, madeBy, id, ticketId);`,

  'words of scripts without spaces': `
  create table unspacedMessages (             -- whose signs the word index does not know yet
    rowKey integer primary key
  ) strict;
  insert into unspacedMessages select rowKey from ticketMessages where text glob '*[぀-ヿ㐀-鿿豈-﫿ｦ-ﾟ]*';
  create trigger noteUnspaced after insert on ticketMessages when new.text glob '*[぀-ヿ㐀-鿿豈-﫿ｦ-ﾟ]*' begin
    insert or ignore into unspacedMessages values (new.rowKey);
  end;
  create trigger noteUnspacedAgain after update of text on ticketMessages
    when new.text glob '*[぀-ヿ㐀-鿿豈-﫿ｦ-ﾟ]*' begin
    insert or ignore into unspacedMessages values (new.rowKey);
  end;`,

  'who had a draft written by their own instructions': `
  alter table ticketDrafts add column instructedById text references memberships on delete set null;`,
};
