export const chatTables = [
  `create table conversations (
    id text primary key,
    organizationId text not null references organizations,
    kind text not null,               -- channel, group, direct, ticket
    name text,                        -- of a channel; the others are named after their people
    description text,
    private integer not null default 0,
    archived integer not null default 0,
    lastSeq integer not null default 0,
    lastMessageAt text,
    createdAt text not null
  ) strict;
  create index conversationsOfOrganization on conversations (organizationId, kind);
  create table conversationMembers (
    conversationId text not null references conversations on delete cascade,
    membershipId text not null references memberships,
    organizationId text not null references organizations,
    lastReadSeq integer not null default 0,
    notify text not null default 'all',
    joinedAt text not null,
    primary key (conversationId, membershipId)
  ) strict, without rowid;
  create index conversationsOfMember on conversationMembers (membershipId);
  create table messages (
    id text primary key,
    conversationId text not null references conversations on delete cascade,
    organizationId text not null references organizations,
    seq integer not null,
    parentId text references messages,
    kind text not null default 'text',
    authorId text references memberships,
    text text not null,
    clientKey text,                   -- a post sent twice is stored once
    at text not null,
    unique (conversationId, seq),
    unique (conversationId, authorId, clientKey)
  ) strict;`,
];
