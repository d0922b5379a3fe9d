/**
 * Holds the tables of chat as named steps of SQL, each building on those before it, so their order
 * matters: the second drops the first form and creates it anew, and later ones alter what it made.
 * For search, triggers note new and changed messages in unreadMessages, from which the index is
 * filled. The rowKey of a message ties it to its entries in messageParts, a full-text table
 * without foreign keys, so a trigger and not a cascade clears them. Steps that insert into
 * unreadMessages have messages read again after the index learned something new.
 */
export const chatTables = {
  'first form of conversations': `
  create table conversations (
    id text primary key,
    organizationId text not null references organizations,
    kind text not null,                       -- channel, group, direct, ticket
    name text,                                -- of a channel; the others are named after their people
    description text,
    private integer not null default 0,
    archived integer not null default 0,
    announceJoins integer not null default 1,
    notifyLevel text,                         -- the level for everyone: all or mentions
    notifyLocked integer not null default 0,  -- people may not choose another one
    emailAddress text unique,
    lastSeq integer not null default 0,
    lastMessageAt text,
    createdBy text references memberships,
    createdAt text not null
  ) strict;
  create index conversationsOfOrganization on conversations (organizationId, kind);
  create unique index channelNames on conversations (organizationId, name) where kind = 'channel';

  create table conversationMembers (
    conversationId text not null references conversations on delete cascade,
    membershipId text not null references memberships,
    organizationId text not null references organizations,
    lastReadSeq integer not null default 0,
    notify text not null default 'all',
    handedOver integer not null default 0,        -- given to them to read, not to write in
    joinedAt text not null,
    primary key (conversationId, membershipId)
  ) strict, without rowid;
  create index conversationsOfMember on conversationMembers (membershipId);

  create table messages (
    id text primary key,
    conversationId text not null references conversations on delete cascade,
    organizationId text not null references organizations,
    seq integer not null,
    parentId text references messages,        -- the first message of the thread that it answers in
    kind text not null default 'text',        -- text, email, system
    authorId text references memberships,
    text text not null,
    urgent integer not null default 0,
    clientKey text,                           -- a post sent twice is stored once
    at text not null,
    editedAt text,
    deletedAt text,
    pinnedAt text,
    unique (conversationId, seq),
    unique (conversationId, authorId, clientKey)
  ) strict;
  create index repliesOfThread on messages (parentId) where parentId is not null;
  create table mentions (
    messageId text not null references messages on delete cascade,
    membershipId text not null references memberships,
    organizationId text not null references organizations,
    name text not null,                       -- as it stands in the text
    primary key (messageId, membershipId)
  ) strict, without rowid;
  create index mentionsOfMember on mentions (membershipId);

  create table channelGroups (
    id text primary key,
    membershipId text not null references memberships on delete cascade,
    organizationId text not null references organizations,
    name text not null,
    position integer not null
  ) strict;
  create index groupsOfMember on channelGroups (membershipId);
  create table groupedChannels (
    membershipId text not null references memberships on delete cascade,
    conversationId text not null references conversations on delete cascade,
    groupId text not null references channelGroups on delete cascade,
    organizationId text not null references organizations,
    position integer not null,
    primary key (membershipId, conversationId)    -- a channel is in one group of a person at most
  ) strict, without rowid;`,

  'conversations and their messages': `
  drop table if exists mentions;             -- their first form only ever held demo data
  drop table if exists messages;
  drop table if exists conversationMembers;
  drop table if exists groupedChannels;
  drop table if exists channelGroups;
  drop table if exists conversations;

  create table conversations (
    id text primary key,
    organizationId text not null references organizations on delete cascade,
    kind text not null,                       -- channel, group, direct, ticket
    name text,                                -- of a channel; the others are named after their people
    description text,
    private integer not null default 0,       -- a channel that only its members see
    archived integer not null default 0,
    announceJoins integer not null default 1,
    notifyLevel text,                         -- the level for everyone: all or mentions
    notifyLocked integer not null default 0,  -- people may not choose another one
    emailAddress text unique,
    ticketId text unique references tickets (id) on delete cascade,       -- of a ticket's discussion
    formerNames text not null default '[]',   -- as JSON: people who have left the organization since
    lastSeq integer not null default 0,
    lastMessageAt text,
    createdById text references memberships on delete set null,
    createdAt text not null
  ) strict, without rowid;
  create index conversationsOfOrganization on conversations (organizationId, kind);
  create unique index channelNames on conversations (organizationId, name) where kind = 'channel';

  -- Of a ticket's discussion only those who have read in it: whoever sees the ticket is in it.
  create table conversationMembers (
    conversationId text not null references conversations on delete cascade,
    membershipId text not null references memberships on delete cascade,
    organizationId text not null references organizations on delete cascade,
    lastReadSeq integer not null default 0,
    hiddenSeq integer not null default 0,     -- messages up to here are from before their time
    notify text not null default 'all',
    handedOver integer not null default 0,    -- given to them to read, not to write in
    joinedAt text not null,
    primary key (conversationId, membershipId)
  ) strict, without rowid;
  create index conversationsOfMember on conversationMembers (membershipId);
  create trigger rememberFormerMember before delete on memberships begin
    update conversations set formerNames =
        json_insert(formerNames, '$[#]', (select displayName from users where id = old.userId))
      where kind in ('direct', 'group')
        and id in (select conversationId from conversationMembers where membershipId = old.id);
  end;

  create table messages (
    rowKey integer primary key,
    id text not null unique,
    organizationId text not null references organizations on delete cascade,
    conversationId text not null references conversations on delete cascade,
    seq integer not null,
    parentId text,                            -- the first message of the thread that it answers in
    kind text not null default 'text',        -- text, email, system
    authorId text references memberships on delete set null,
    clientKey text,                           -- a post sent twice is stored once
    text text not null,
    quoteId text,                             -- the message that it answers
    ticketId text references tickets (id) on delete set null,     -- shared with it
    fileIds text not null default '[]',       -- as JSON
    linkIds text not null default '[]',
    extras text not null default '{}',        -- what only some messages have, as JSON
    urgent integer not null default 0,
    at text not null,
    editedAt text,
    deletedAt text,
    pinnedAt text,

    -- of the thread that it begins, so that pages read only this row
    replyCount integer not null default 0,
    lastReplyAt text,
    unique (authorId, clientKey, conversationId)
  ) strict;
  -- Finds a page of a conversation or of a thread, and counts what is unread without a look at the messages.
  create index messagesInOrder on messages (conversationId, parentId, seq, authorId, kind, deletedAt);
  create index pinnedMessages on messages (conversationId, pinnedAt) where pinnedAt is not null;
  create index messagesWithTicket on messages (ticketId) where ticketId is not null;
  create table mentions (
    messageId text not null references messages (id) on delete cascade,
    membershipId text not null references memberships on delete cascade,
    organizationId text not null references organizations on delete cascade,
    name text not null,                       -- as it stands in the text
    primary key (messageId, membershipId)
  ) strict, without rowid;
  create index mentionsOfMember on mentions (membershipId);
  create table savedMessages (                -- kept for later by one person
    messageId text not null references messages (id) on delete cascade,
    membershipId text not null references memberships on delete cascade,
    organizationId text not null references organizations on delete cascade,
    at text not null,
    primary key (messageId, membershipId)
  ) strict, without rowid;
  create index savedByMember on savedMessages (membershipId, at);
  create table threadFollowers (
    messageId text not null references messages (id) on delete cascade,   -- the first of the thread
    membershipId text not null references memberships on delete cascade,
    organizationId text not null references organizations on delete cascade,
    following integer not null,               -- 0: they do not want to hear of it any more
    primary key (messageId, membershipId)
  ) strict, without rowid;

  create table chatDrafts (
    membershipId text not null references memberships on delete cascade,
    conversationId text not null references conversations on delete cascade,
    parentId text not null default '',        -- empty outside of threads
    organizationId text not null references organizations on delete cascade,
    draftKey text,
    text text not null,
    updatedAt text not null,
    primary key (membershipId, conversationId, parentId)
  ) strict, without rowid;
  create table sentDrafts (                   -- saves that come late must not bring them back
    membershipId text not null references memberships on delete cascade,
    draftKey text not null,
    organizationId text not null references organizations on delete cascade,
    at text not null,
    primary key (membershipId, draftKey)
  ) strict, without rowid;
  create index sentDraftsByAge on sentDrafts (at);
  create table scheduledMessages (
    id text primary key,
    organizationId text not null references organizations on delete cascade,
    conversationId text not null references conversations on delete cascade,
    authorId text not null references memberships on delete cascade,
    draftKey text,                            -- a text scheduled twice goes once
    message text not null,                    -- what it will say, as JSON
    sendAt text not null,
    failReason text,                          -- null while it waits
    createdAt text not null,
    unique (authorId, draftKey)
  ) strict;
  create index scheduledByConversation on scheduledMessages (authorId, conversationId, sendAt);

  create table channelGroups (
    id text primary key,
    membershipId text not null references memberships on delete cascade,
    organizationId text not null references organizations on delete cascade,
    name text not null,
    position integer not null
  ) strict;
  create index groupsOfMember on channelGroups (membershipId);
  create table groupedChannels (
    membershipId text not null references memberships on delete cascade,
    conversationId text not null references conversations on delete cascade,
    groupId text not null references channelGroups on delete cascade,
    organizationId text not null references organizations on delete cascade,
    position integer not null,
    primary key (membershipId, conversationId)    -- a channel is in one group of a person at most
  ) strict, without rowid;`,

  // They keep their membership, so their names are read from there.
  'former members keep their place in conversations': `
  drop trigger rememberFormerMember;
  alter table conversations drop column formerNames;`,

  'what became of a text': `alter table sentDrafts add column messageId text references messages (id) on delete cascade;`,

  'messages carry cards of other areas': `
  create table messageCards (
    messageId text not null references messages (id) on delete cascade,
    name text not null,                       -- as in MessageCards
    recordId text not null,                   -- of the area that gives the card
    organizationId text not null references organizations on delete cascade,
    primary key (messageId, name)
  ) strict, without rowid;
  create index messagesOfCard on messageCards (name, recordId);
  insert into messageCards
    select id, 'ticket', ticketId, organizationId from messages where ticketId is not null;
  drop index messagesWithTicket;
  alter table messages drop column ticketId;`,

  'reactions to chat messages': `
  create table chatReactions (
    rowKey integer primary key,
    messageId text not null references messages (id) on delete cascade,
    emoji text not null,                      -- as it is compared
    written text not null,                    -- as the person's device wrote it
    membershipId text not null references memberships on delete cascade,
    organizationId text not null references organizations on delete cascade,
    at text not null,
    unique (messageId, emoji, membershipId)
  ) strict;
  create index chatReactionsByAge on chatReactions (organizationId, at);
  create index chatReactionsOfMember on chatReactions (membershipId);`,

  'remembered choices of tags': `
  create table mentionRules (                 -- what a writer does whenever they tag somebody who does not see the mailbox
    membershipId text not null references memberships on delete cascade,
    mailboxId text not null references mailboxes on delete cascade,
    taggedId text not null references memberships on delete cascade,
    organizationId text not null references organizations on delete cascade,
    choice text not null,                     -- untag, ticket
    primary key (membershipId, mailboxId, taggedId)
  ) strict, without rowid;`,

  'people whom somebody pinned': `
  create table pinnedPeople (
    rowKey integer primary key,
    membershipId text not null references memberships on delete cascade,  -- who pinned them
    personId text not null references memberships on delete cascade,
    organizationId text not null references organizations on delete cascade,
    unique (membershipId, personId)
  ) strict;`,

  'search of messages': `
  create virtual table messageParts using fts5 (
    parts, content = '', contentless_delete = 1, detail = none, tokenize = 'ascii'
  );
  create table messageLinks (                 -- the web addresses in their texts
    conversationId text not null references conversations on delete cascade,
    messageKey integer not null references messages (rowKey) on delete cascade,
    position integer not null,
    organizationId text not null references organizations on delete cascade,
    url text not null,
    primary key (conversationId, messageKey, position)
  ) strict, without rowid;
  create index linksInMessage on messageLinks (messageKey);
  create table unreadMessages (rowKey integer primary key) strict;     -- the index does not know them yet
  insert into unreadMessages select rowKey from messages;
  create trigger noteChatMessage after insert on messages begin
    insert into unreadMessages values (new.rowKey);
  end;
  create trigger noteChangedChatMessage after update of text, extras, fileIds on messages begin
    insert into unreadMessages values (new.rowKey) on conflict do nothing;
  end;
  create trigger forgetChatMessage after delete on messages begin
    delete from messageParts where rowid = old.rowKey;
    delete from unreadMessages where rowKey = old.rowKey;
  end;`,

  // Each message is read again, to be found by its organization too.
  'search in all conversations': `insert into unreadMessages select rowKey from messages where true on conflict do nothing;`,

  'files to present in calls': `
  insert into unreadMessages select rowKey from messages where fileIds <> '[]' on conflict do nothing;`,

  'where a draft was written last': `alter table chatDrafts add column sessionId text;`,
};
