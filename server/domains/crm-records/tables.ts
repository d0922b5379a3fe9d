/*
 * Defines the tables that remember what this server and the CRM have exchanged about tickets,
 * files, chat cards, e-mails and answers to quotes. Every row belongs to an organization and goes
 * when that is deleted. The primary keys carry the rule that one thing has one row, so a repeated
 * message meets the row that is already there.
 */
import type { TableChanges } from '#server/core/database.ts';

/**
 * Deleting a ticket has a different effect in each table: its row in crmTickets goes too, an
 * e-mail stays with an empty ticketId, and an answer keeps the id, since that column refers to
 * nothing.
 */
export const crmRecordTables: TableChanges = {
  'what stands in tickets, files and chat of the CRM': `
  create table crmTickets (                   -- those of which the CRM keeps a summary
    ticketId text primary key references tickets (id) on delete cascade,
    organizationId text not null references organizations on delete cascade
  ) strict, without rowid;
  create table crmFilings (                   -- files whose copies were put there
    fileId text primary key references fileRecords on delete cascade,
    organizationId text not null references organizations on delete cascade,
    clientId text not null,
    clientKey text,                           -- a filing that comes again is the same one
    byId text references memberships on delete set null,
    at text not null
  ) strict, without rowid;
  create table crmCards (                     -- records that chat messages show
    id text primary key,
    organizationId text not null references organizations on delete cascade,
    card text not null                        -- as JSON
  ) strict, without rowid;
  create table crmEmails (                    -- e-mails that it has made ready
    id text primary key,                      -- there
    organizationId text not null references organizations on delete cascade,
    email text not null,                      -- as JSON
    ticketId text references tickets (id) on delete set null,
    messageId text,                           -- with which it was sent
    told text                                 -- what became of it, as the CRM was told last: sent, failed, cancelled
  ) strict, without rowid;
  create index crmEmailOfTicket on crmEmails (ticketId) where ticketId is not null;
  create table crmAnswers (                   -- of clients to quotes; one that comes again is the same one
    id text primary key,                      -- there
    organizationId text not null references organizations on delete cascade,
    ticketId text not null,
    at text not null
  ) strict, without rowid;`,
};
