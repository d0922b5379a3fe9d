/** People from outside the company: inviting them to channels, and letting them in. */
import type { Member } from '#server/core/accounts.ts';
import { all, run, sql, write } from '#server/core/database.ts';
import type { Domain } from '#server/core/domain.ts';
import { emit } from '#server/core/live-events.ts';
import { ofOrganization, recordOf } from '#server/core/records.ts';
import { accountRoute, openRoute, route } from '#server/core/routes.ts';
import type { Guest, Guests } from '#shared/records/guests.ts';
import { invitationTokenRule, newGuestRule } from '#shared/rules/guests.ts';
import {
  acceptInvitation,
  guestPreviewOf,
  type InvitationRow,
  invitationsWhere,
  inviteGuest,
  previewOf,
  sendAgain,
} from './invitations.ts';
import { guestTables } from './tables.ts';

/**
 * Finds an invitation only within the member's own organization and only while nobody has accepted
 * it. So an accepted one can be neither sent again nor deleted through the routes below.
 */
const invitation = recordOf<InvitationRow>(
  sql`guestInvitations`,
  (member) => sql`${ofOrganization(member)} and acceptedById is null`,
  'This invitation is not here any more.',
);

/**
 * Null when the address has no token. The previews pass that on, and invitationOf deals with it.
 */
const tokenOf = (request: Request) => new URL(request.url).searchParams.get('token');

/**
 * Listing, inviting, sending again and deleting need the right to manage. The previews need no
 * sign-in, and accepting needs only an account, since the person may not belong to the
 * organization yet: there the token says which invitation is meant.
 */
export const domain: Domain = {
  name: 'guests',
  after: ['chat'],
  tables: guestTables,
  notExported: ['guestInvitations', 'invitedChannels'],
  atEnd: {
    organization: ({ organizationId }) => {
      // The rows in invitedChannels refer to these with "on delete cascade", so they need no
      // statement of their own.
      run(sql`delete from guestInvitations where organizationId = ${organizationId}`);
    },
  },
  routes: [
    route('GET', '/guests', { can: 'varno.manage' }, ({ member }): Guests => {
      return { guests: guestsOf(member), invitations: invitationsWhere(ofOrganization(member)) };
    }),
    route('POST', '/guests/invitations', { can: 'varno.manage', body: newGuestRule }, ({ member, body }) =>
      inviteGuest(member, body),
    ),
    route(
      'POST',
      '/guests/invitations/:invitation/resend',
      { can: 'varno.manage', sees: { invitation } },
      ({ member, invitation }) => sendAgain(member, invitation),
    ),
    route(
      'DELETE',
      '/organization/invitations/:invitation',
      { can: 'varno.manage', sees: { invitation } },
      ({ invitation: { id, organizationId } }) =>
        write(() => {
          // With the row goes the hash of its token, so the link in the email finds nothing from
          // then on.
          run(sql`delete from guestInvitations where id = ${id}`);
          emit({ organizationId }, { type: 'people' });
        }),
    ),
    // Whoever has the link learns what it is for, before they sign in.
    openRoute('GET', '/api/v1/guests/preview', (request) => guestPreviewOf(tokenOf(request))),
    openRoute('GET', '/api/v1/organizations/invitations/preview', (request) => previewOf(tokenOf(request))),
    accountRoute(
      'POST',
      '/organizations/invitations/accept',
      { body: invitationTokenRule },
      ({ account, body }) => acceptInvitation(account, body.token),
    ),
  ],
};

/**
 * One query for the guests and their channels. The inner select builds a JSON array for each
 * guest, of channels that are not archived; other kinds of conversation are left out. A guest in
 * no channel still gets an empty array, as json_group_array gives "[]" for no rows.
 */
function guestsOf({ organizationId }: Member): Guest[] {
  const rows = all<Omit<Guest, 'channels'> & { channels: string }>(
    sql`select members.id as membershipId, displayName as name, email, members.createdAt as since,
          (select json_group_array(json_object('id', conversations.id, 'name', name) order by name)
            from conversationMembers join conversations on conversations.id = conversationId
            where membershipId = members.id and kind = 'channel' and not archived) as channels
        from members join users on users.id = userId
        where organizationId = ${organizationId} and guest order by displayName collate nocase`,
  );
  // SQLite hands the array over as text, so it is parsed here before it fits the Guest type.
  return rows.map((row) => ({ ...row, channels: JSON.parse(row.channels) as Guest['channels'] }));
}
