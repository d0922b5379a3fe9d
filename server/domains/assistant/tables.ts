/**
 * Holds the SQL for the tables of Sibbo: chats with their turns, proposed actions, memories and
 * preferences. Later entries alter what earlier ones create, so they only work in this order. By
 * the foreign keys, the end of a membership takes its chats, actions, memories and preferences
 * along. A deleted chat takes its turns, but an action outlives its turn with an empty `turnId`,
 * so readers have to join turns loosely. Columns added later are either nullable or have a
 * default, because SQLite adds no "not null" column without one.
 */
export const assistantTables = {
  'chats with Sibbo': `
  create table sibboChats (
    id text primary key,                      -- the page's own
    organizationId text not null references organizations on delete cascade,
    membershipId text not null references memberships on delete cascade,
    lastAt text not null
  ) strict, without rowid;
  create index sibboChatsOfPerson on sibboChats (membershipId, lastAt);
  create index sibboChatsByAge on sibboChats (lastAt);
  create table sibboTurns (                   -- a question, with its answer once there is one
    rowKey integer primary key,
    id text not null unique,
    chatId text not null references sibboChats on delete cascade,
    clientKey text,
    ask text not null,
    words text not null,
    at text not null,
    failed integer not null default 0,        -- there will be no answer
    answer text,
    sample integer not null default 0
  ) strict;
  create index turnsOfSibboChat on sibboTurns (chatId);

  create table sibboActions (                 -- what Sibbo proposed, and what became of it
    id text primary key,
    organizationId text not null references organizations on delete cascade,
    membershipId text not null references memberships on delete cascade,
    turnId text references sibboTurns (id) on delete set null,
    position integer not null,
    kind text not null,
    payload text not null,                    -- this and what follows as JSON
    card text not null,
    seen text not null,
    result text,
    before text,                              -- what Undo brings back
    status text not null default 'proposed',
    failure text,
    batchId text,
    since text not null,                      -- when Sibbo began to look
    createdAt text not null,
    doneAt text,
    undoUntil text
  ) strict, without rowid;
  create index sibboActionsOfTurn on sibboActions (turnId);
  create index sibboActionsOfPerson on sibboActions (membershipId, doneAt);

  create table sibboMemories (                -- what Sibbo keeps in mind about a person
    id text primary key,
    organizationId text not null references organizations on delete cascade,
    membershipId text not null references memberships on delete cascade,
    kind text not null,                       -- fact, issue
    text text not null,
    at text not null
  ) strict, without rowid;
  create index sibboMemoriesOfPerson on sibboMemories (membershipId, at);`,
  'cards that other servers have a part in': `
  alter table sibboActions add column reachedAt text;  -- since then they may have done it`,

  'what a question to Sibbo was about': `
  alter table sibboTurns add column about text;     -- the record whose button asked, as JSON`,

  'where memories come from': `
  alter table sibboMemories add column source text not null default 'noticed';    -- noticed, remembered, person`,
  'which ticket Sibbo was asked to answer, and what its task screens ask': `
  alter table sibboTurns add column ticketId text;
  alter table sibboChats add column isListed integer not null default 1;`,
  'what an hour is worth to people': `
  create table sibboPrefs (
    membershipId text primary key references memberships on delete cascade,
    hourlyRateMinor integer not null
  ) strict, without rowid;`,
  // They are forgotten each night.
  'old proposals are found at once': `
  create index sibboActionsByAge on sibboActions (createdAt);`,
};
