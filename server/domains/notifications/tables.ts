/**
 * Holds the SQL for the tables of notifications, in pieces named by what they are for. One piece
 * of news has the same id for everybody, so a notification is known by membership and id together,
 * and a person can have only one row for it. Rows go with their membership, message, ticket or
 * mailbox, whereas a deleted actor only leaves a null. The order of the pieces counts: the last
 * one adds a column to the table that an earlier one creates, and another alters pushDevices,
 * which must exist by then. Partial indexes keep only the rows that are looked for, such as unread
 * ones.
 */
export const notificationTables = {
  'what people want to hear of': `
  create table notificationSettings (
    userId text primary key references users on delete cascade,
    chosen text not null                      -- as JSON; what they never chose is as it is for everyone
  ) strict, without rowid;
  create table newTicketMailboxes (           -- whose new tickets somebody hears of; without a row: of all
    membershipId text primary key references memberships on delete cascade,
    organizationId text not null references organizations on delete cascade,
    mailboxIds text not null                  -- as JSON
  ) strict, without rowid;`,

  notifications: `
  create table notifications (
    id text not null,                         -- of the piece of news: the same for everyone whom it concerns
    membershipId text not null references memberships on delete cascade,
    organizationId text not null references organizations on delete cascade,
    kind text not null,
    at text not null,
    readAt text,
    emailed integer not null default 0,       -- an e-mail told that there is something unread
    actorId text references memberships on delete set null,
    messageId text references messages (id) on delete cascade,
    ticketId text references tickets (id) on delete cascade,
    mailboxId text references mailboxes on delete cascade,
    primary key (membershipId, id)
  ) strict, without rowid;
  create index notificationsByTime on notifications (membershipId, at);
  create index unreadNotifications on notifications (membershipId) where readAt is null;
  create index newsOfMessage on notifications (messageId) where messageId is not null;
  create index newsOfTicket on notifications (ticketId) where ticketId is not null;`,

  'e-mails of what people missed': `
  create table missedNews (                   -- people for whom such an e-mail waits, or went a while ago
    membershipId text primary key references memberships on delete cascade,
    waits integer not null,
    sentAt text
  ) strict, without rowid;`,

  'when a device was last notified': `alter table pushDevices add column lastPushAt text;`,

  'the key that browsers know the server by': `
  create table webPushKey (publicKey text not null, sealed text not null, madeAt text not null) strict;`,

  'news of the records of other areas': `
  alter table notifications add column recordId text;
  create index newsOfRecord on notifications (recordId) where recordId is not null;`,
};
