/**
 * Holds the SQL that builds the tables for invitations, handovers and removals in other apps, one
 * named step per entry. The steps build on each other and must run in this order: the second
 * renames the guestInvitations that the first creates, and its defaults turn the rows already
 * there into guest invitations with the role read_only. Deleting an invitation takes its
 * invitedChannels along, which inviteGuest relies on when it replaces one. In handOvers the
 * membership is the key, so each person who left has one row at most.
 */
export const teamTables = {
  'invitations of guests': `
  create table guestInvitations (
    id text primary key,
    organizationId text not null references organizations on delete cascade,
    email text not null,                      -- in lower case
    tokenHash text not null unique,           -- of what stands in the newest link
    history text not null,                    -- from_now, all
    invitedById text references memberships on delete set null,
    expiresAt text not null,
    acceptedById text references users on delete cascade,
    createdAt text not null
  ) strict, without rowid;
  create index guestInvitationsOfOrganization on guestInvitations (organizationId, email);
  create table invitedChannels (
    invitationId text not null references guestInvitations on delete cascade,
    conversationId text not null references conversations on delete cascade,
    organizationId text not null references organizations on delete cascade,
    hiddenSeq integer not null,               -- messages up to here are from before the invitation
    primary key (invitationId, conversationId)
  ) strict, without rowid;`,

  'invitations to the team': `
  alter table guestInvitations rename to invitations;
  alter table invitations add column guest integer not null default 1;
  alter table invitations add column role text not null default 'read_only';`,

  'whose work was handed over': `
  create table handOvers (                    -- the last one of each person who left
    membershipId text primary key references memberships on delete cascade,
    organizationId text not null references organizations on delete cascade,
    toId text references memberships on delete set null,
    counts text not null,                     -- what the successor got, as JSON
    at text not null
  ) strict, without rowid;`,

  'removals from other apps': `
  create table removalsElsewhere (
    id text primary key,
    organizationId text not null references organizations on delete cascade,
    membershipId text not null references memberships on delete cascade,      -- who is to be removed
    askedById text not null references memberships on delete cascade,
    product text not null,
    orgId text not null,                      -- as that app knows the organization
    app text not null,                        -- its name
    status text not null default 'pending',   -- pending, removed, refused
    reason text,
    at text not null
  ) strict, without rowid;
  create index removalsOfMember on removalsElsewhere (membershipId);`,
};
