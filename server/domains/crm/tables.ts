/*
 * Declares what the CRM domain keeps: one link for each organization, the clients found by a
 * customer's address, and the best clients. The last two hang on the organization and not on its
 * link, so deleting a link leaves their rows, while deleting the organization takes all three.
 */
import type { TableChanges } from '#server/core/database.ts';

/**
 * The second entry alters a table that the first creates, so their order matters. `currency` stays
 * null until an answer with amounts brings one. The primary key of `crmTopClients` refuses a
 * client twice: that is why its insert lowers the ids and takes them distinct.
 */
export const crmTables: TableChanges = {
  'the link to the CRM': `
  create table crmLinks (
    organizationId text primary key references organizations on delete cascade,
    id text not null unique,                  -- of this connection: what waits for the CRM is known by it
    url text not null,                        -- the CRM's origin
    sealedKey text not null,
    keyHash text not null unique,             -- by which the CRM is known when it asks us
    crmOrganizationId text not null,
    organizationName text not null,           -- there
    connectedAt text not null,
    lastError text                            -- why it does not work, in a sentence; null while it does
  ) strict, without rowid;
  create table crmLookups (                   -- which clients have the address of a customer
    organizationId text not null references organizations on delete cascade,
    email text not null,
    clients text not null,                    -- their ids, names and pages, as JSON
    at text not null,
    primary key (organizationId, email)
  ) strict, without rowid;
  create table crmTopClients (                -- the best tenth
    organizationId text not null references organizations on delete cascade,
    clientId text not null,
    primary key (organizationId, clientId)
  ) strict, without rowid;`,
  'the currency of the CRM': `alter table crmLinks add column currency text;       -- as it told it last`,
};
