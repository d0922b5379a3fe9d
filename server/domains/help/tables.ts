/**
 * Lays down how talks with the help assistant are stored, with types for the rows read back. A
 * talk is one session with its turns, and the tables declare that turns go with their session and
 * sessions with their organization or membership. The second entry adds a column to a users table
 * that has to exist by then.
 */
export const ASSISTANT = { name: 'Fenwa' };

/**
 * The two key hashes and `lastAt` are columns too but have no field here, so a query that needs
 * them has to type them itself.
 */
export type SessionRow = {
  id: string;
  organizationId: string | null;
  /**
   * The column is unique, yet SQLite lets null repeat: a member has one session at most, visitors
   * any number.
   */
  membershipId: string | null;
  name: string;
  email: string;
  page: string | null;
  app: string | null;
  /**
   * Turns null again when the ticket is deleted, while `chatKey` stays as it was.
   */
  ticketId: string | null;
  chatKey: string | null;
  didntWork: number;
};

export type TurnRow = {
  id: string;
  role: 'person' | 'assistant';
  text: string;
  at: string;
  route: 'self' | 'team';
  /** Slugs of articles and ids of pictures, as JSON. */
  cited: string;
  /**
   * A JSON array kept as text, '[]' when there are none, so it has to be parsed before use.
   */
  shots: string;
};

export const helpTables = {
  'talks with the help assistant': `
  create table helpSessions (
    id text primary key,
    organizationId text references organizations on delete cascade,
    membershipId text unique references memberships on delete cascade,    -- null: a visitor of the public help page
    keyHash text unique,                      -- of what the visitor's page keeps
    chatKeyHash text unique,                  -- of what takes its place there once Halvo Support has the talk
    name text not null,
    email text not null,
    page text,                                -- of the website that they came from
    app text,
    ticketId text references tickets (id) on delete set null,             -- at Halvo Support
    chatKey text,                             -- to that chat, sealed
    didntWork integer not null default 0,
    lastAt text not null
  ) strict;
  create index oldHelpSessions on helpSessions (lastAt);
  create index helpSessionsOfOrganization on helpSessions (organizationId);
  create table helpTurns (
    rowKey integer primary key,
    id text not null unique,
    sessionId text not null references helpSessions on delete cascade,
    role text not null,                       -- person, assistant
    text text not null,
    at text not null,
    clientKey text,                           -- a question sent twice is asked once
    answersTo text,                           -- the answer that did not help
    route text not null default 'self',
    cited text not null default '[]',         -- slugs of articles, as JSON
    shots text not null default '[]'
  ) strict;
  create index turnsOfHelpSession on helpTurns (sessionId, rowKey);`,
  'who has seen the tour of the app': `
  alter table users add column introSeenAt text;
  update users set introSeenAt = createdAt;   -- whoever works here already needs no tour`,
};
