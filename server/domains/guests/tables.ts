/**
 * Creates the two tables that invitations live in, one row for an invitation and one for each of
 * its channels. Deleting the organization or the invitation takes the channel rows along, while
 * deleting a channel leaves the invitation standing. The unique hash means that a token leads to
 * one invitation at most, and the index serves the search for an earlier one.
 */
export const guestTables = {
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
};
