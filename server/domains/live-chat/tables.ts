/**
 * Gives the SQL of three tables for the chat on websites, under one named entry. A row of
 * visitorChats ties a ticket to the hash of its visitor's key, so the key itself cannot be read
 * from here. Since puzzle is unique, a second chat with the same solved puzzle fails to insert.
 * Rows go when their organization, ticket or message is deleted.
 */
export const liveChatTables = {
  'chats on websites': `
  create table liveChatSettings (
    organizationId text primary key references organizations on delete cascade,
    widgetId text not null unique,            -- stands in the website's source
    changed text not null default '{}',       -- the settings that were changed, as JSON
    logoId text,                              -- changes with the logo
    logo blob,                                -- a WebP
    bubbleLogo blob                           -- a small PNG
  ) strict, without rowid;
  create table visitorChats (
    ticketId text primary key references tickets (id) on delete cascade,
    organizationId text not null references organizations on delete cascade,
    keyHash text not null unique,             -- of what lets the visitor read and write
    puzzle text unique,                       -- that they solved for it: it counts once
    createdAt text not null
  ) strict, without rowid;
  create table visitorChoices (               -- answers that a message offers
    messageId text primary key references ticketMessages (id) on delete cascade,
    organizationId text not null references organizations on delete cascade,
    choices text not null                     -- as JSON
  ) strict, without rowid;`,
};
