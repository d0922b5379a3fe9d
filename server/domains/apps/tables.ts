/**
 * Creates the storage for connected apps: the apps themselves, the channels they hear, the
 * webhooks and commands that belong to them, and the runs and late answers that commands leave.
 * Deleting an app takes its channels, webhooks, commands and runs with it through the cascades,
 * while lateAnswers holds the app's name as plain text and so outlasts it. A webhook or run stores
 * a hash of its secret, whereas an app's secret is sealed, because signing needs it back. Command
 * names are unique across an organization, not per app. SQLite counts nulls as distinct, so runs
 * without a clientKey never collide.
 */
export const appTables = {
  'connected apps': `
  create table apps (
    id text primary key,
    organizationId text not null references organizations on delete cascade,
    name text not null,
    description text,
    createdById text references memberships on delete set null,
    createdAt text not null,
    sealedSecret text not null,               -- signs what the app is sent
    eventsUrl text,
    events text not null default '[]'         -- as JSON
  ) strict;
  create index appsOfOrganization on apps (organizationId, createdAt);

  create table appChannels (                  -- whose new messages the app hears of
    appId text not null references apps on delete cascade,
    conversationId text not null references conversations on delete cascade,
    organizationId text not null references organizations on delete cascade,
    primary key (appId, conversationId)
  ) strict, without rowid;
  create index appsOfChannel on appChannels (conversationId);

  create table appWebhooks (                  -- addresses that post into a channel
    id text primary key,
    appId text not null references apps on delete cascade,
    conversationId text not null references conversations on delete cascade,
    organizationId text not null references organizations on delete cascade,
    secretHash text not null,
    createdAt text not null,
    lastUsedAt text
  ) strict;
  create index webhooksOfApp on appWebhooks (appId);
  create index webhooksOfChannel on appWebhooks (conversationId);

  create table appCommands (
    id text primary key,
    appId text not null references apps on delete cascade,
    organizationId text not null references organizations on delete cascade,
    name text not null,                       -- without "/"
    description text not null,
    usageHint text,
    url text not null,
    unique (organizationId, name)
  ) strict;
  create index commandsOfApp on appCommands (appId);

  create table commandRuns (                  -- the app may still answer for a while
    id text primary key,
    appId text not null references apps on delete cascade,
    organizationId text not null references organizations on delete cascade,
    conversationId text not null references conversations on delete cascade,
    parentId text,
    membershipId text not null references memberships on delete cascade,
    clientKey text,                           -- a command that comes twice is run once
    secretHash text not null,
    lateAnswers integer not null default 0,
    answer text,                              -- as JSON: what the person was told
    at text not null,
    unique (membershipId, clientKey)
  ) strict;
  create index runsOfApp on commandRuns (appId);
  create index runsInChannel on commandRuns (conversationId);
  create index runsByAge on commandRuns (at);

  create table lateAnswers (                  -- for the person alone, until they put it away
    id text primary key,
    organizationId text not null references organizations on delete cascade,
    conversationId text not null references conversations on delete cascade,
    parentId text,
    membershipId text not null references memberships on delete cascade,
    app text not null,                        -- its name
    text text not null,
    at text not null
  ) strict;
  create index lateAnswersOfMember on lateAnswers (membershipId, at);
  create index lateAnswersInChannel on lateAnswers (conversationId);`,
};
