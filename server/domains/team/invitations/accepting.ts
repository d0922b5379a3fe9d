/** What becomes of an invitation: somebody joins with its link, or it is cancelled. */
import { type Account, memberOf, moveSession } from '#server/core/accounts.ts';
import { all, get, run, sql, update, write } from '#server/core/database.ts';
import { closeStreamsOf } from '#server/core/event-streams.ts';
import { emit } from '#server/core/live-events.ts';
import { forbidden, Refusal } from '#server/core/refusal.ts';
import { accountRoute, openRoute, route } from '#server/core/routes.ts';
import { letGuestIn, showOpenChannels } from '#server/domains/chat/public/guests.ts';
import { joinOrganization } from '#server/domains/people/public/join-organization.ts';
import { proveAddress } from '#server/outside/halvo-account/addresses.ts';
import { invitationTokenRule } from '#shared/rules/guests.ts';
import { announceColleague } from '../announcing.ts';
import {
  type InvitationRow,
  invitation,
  invitationOf,
  previewOf,
  stateOf,
  withdrawInvitations,
} from './links.ts';

/**
 * The three routes ask for different things: the preview needs only the token, accepting needs an
 * account but no membership in the inviting organization, and cancelling needs the right
 * member.invite there.
 */
export const acceptingRoutes = [
  // Whoever has the link learns what it is for, before they sign in.
  openRoute('GET', '/api/v1/organizations/invitations/preview', (request) =>
    previewOf(new URL(request.url).searchParams.get('token')),
  ),
  accountRoute(
    'POST',
    '/organizations/invitations/accept',
    { body: invitationTokenRule },
    ({ account, body }) => acceptInvitation(account, body.token),
  ),
  route(
    'DELETE',
    '/organization/invitations/:invitation',
    { can: 'member.invite', sees: { invitation } },
    ({ invitation: { id, organizationId } }) =>
      write(() => {
        run(sql`delete from invitations where id = ${id}`);
        emit({ organizationId }, { type: 'people' });
      }),
  ),
];

/** The person works in the organization from now on. A second time changes nothing. */
function acceptInvitation(account: Account, token: string): void {
  const row = invitationOf(token);
  const { userId, sessionId } = account;
  const { organizationId, email } = row;
  const person = get<{ email: string }>(sql`select email from users where id = ${userId}`);
  // Only the account's side is put into lower case, so the address in the invitation has to be
  // stored in lower case already.
  if (person?.email.toLowerCase() !== email) {
    throw forbidden(`This invitation is for ${email}. Sign in with that address to join.`);
  }
  const state = stateOf(row);
  // Whoever accepted the invitation passes although it is no longer open, which makes a repeated
  // request harmless. Anybody else gets 409, with the state itself as the code of the refusal.
  if (state !== 'open' && row.acceptedById !== userId) {
    throw new Refusal(409, state, 'This invitation cannot be used any more. Ask for a new one.');
  }
  write(() => {
    if (state === 'open') {
      proveAddress(userId);
      join(row, userId);
    }
    // This also runs on a repeated request, when join is skipped. The membership is looked up
    // anew, so somebody who accepted once but has no membership now keeps the session where it is.
    if (memberOf({ ...account, organizationId })) moveSession(account, organizationId);
  });
  // Pages that are open for another organization connect again.
  closeStreamsOf(sessionId);
}

/**
 * Runs inside the write of acceptInvitation. The membership comes first, because the channels, the
 * announcement and the withdrawal all need its id.
 */
function join({ id, organizationId, guest, role }: InvitationRow, userId: string): void {
  const joined = joinOrganization({ organizationId, userId, role, guest: guest === 1 });
  const channels = all<{ conversationId: string; hiddenSeq: number }>(
    sql`select conversationId, hiddenSeq from invitedChannels where invitationId = ${id}`,
  );
  // Each channel carries its own hiddenSeq, stored with the invitation, so what stays hidden is
  // not worked out at the moment of joining.
  for (const { conversationId, hiddenSeq } of channels) {
    letGuestIn(conversationId, joined.membershipId, hiddenSeq);
  }
  showOpenChannels(joined.membershipId);
  // A membership that existed before is not announced again.
  if (joined.isNew) announceColleague(organizationId, joined.membershipId);
  // This mark takes the invitation off the list of waiting ones, and lets the same person repeat
  // the request without a refusal.
  update('invitations', { acceptedById: userId }, sql`id = ${id}`);
  // Two colleagues may have invited them to the team.
  if (!guest) withdrawInvitations(organizationId, joined.membershipId, sql`not guest`);
  emit({ organizationId }, { type: 'people' });
}
