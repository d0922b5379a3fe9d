/**
 * Holds the SQL that builds the storage for e-mails without a ticket, keyed by a description of
 * each step; the second step alters the table of the first, so it has to run later. A row in
 * newEmails belongs to one author and clientKey, which the unique index enforces, so a repeated
 * attempt finds the row of the first. The partial index covers just stopped rows by their time,
 * which is what the clean-up in waiting.ts deletes by. Drafts have a table of their own and
 * outlive the membership of their last editor.
 */
export const newEmailTables = {
  'e-mails without a ticket yet': `
  create table newEmails (
    id text primary key,
    organizationId text not null references organizations on delete cascade,
    mailboxId text not null references mailboxes,
    authorId text not null references memberships on delete cascade,
    clientKey text not null,                  -- the same with every attempt to send it
    state text not null default 'waiting',    -- waiting, sent, stopped
    scheduled integer not null,               -- its writer chose the time
    sendAt text not null,
    at text not null,
    content text not null,                    -- what was written, as JSON; once it is sent, only a mark of it
    password text,                            -- hashed, of a protected one
    customerName text,
    ticketId text references tickets (id) on delete cascade       -- that it became
  ) strict;
  create unique index newEmailsByKey on newEmails (authorId, clientKey);
  create index stoppedNewEmails on newEmails (at) where state = 'stopped';

  create table emailDrafts (
    id text primary key,
    organizationId text not null references organizations on delete cascade,
    mailboxId text references mailboxes,      -- whoever sends from it goes on with the draft
    content text not null,                    -- as JSON
    updatedById text references memberships on delete set null,
    updatedAt text not null,
    basis text                                -- the save that this one changed
  ) strict;
  create index emailDraftsOfOrganization on emailDrafts (organizationId, updatedAt);`,
  'clients of new e-mails': `alter table newEmails add column client text;     -- of the CRM, as JSON`,
};
