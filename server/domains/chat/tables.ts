export const chatTables = [
  `create table conversations (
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
];
