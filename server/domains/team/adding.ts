/** Adding people without an e-mail: a colleague hands them a password for their first sign-in. */
import type { Member } from '#server/core/accounts.ts';
import { all, get, sql, write } from '#server/core/database.ts';
import { needFreshSignIn } from '#server/core/fresh-sign-in.ts';
import { emit } from '#server/core/live-events.ts';
import { Refusal } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import { joinOrganization } from '#server/domains/people/public/join-organization.ts';
import {
  accountInUse,
  atFirstSignIn,
  giveTemporaryPassword,
  waitingForFirstSignIn,
} from '#server/outside/halvo-account/temporary-passwords.ts';
import type { AddedMember, TemporaryPassword } from '#shared/records/team.ts';
import { type DirectMember, directMemberRule } from '#shared/rules/team.ts';
import { announceColleague } from './announcing.ts';
import { needNotOnTeam } from './invitations/colleagues.ts';
import { withdrawInvitations } from './invitations/links.ts';
import { colleague, memberShown, needChangeable } from './members.ts';

/**
 * Both routes end in giveTemporaryPassword, which answers with the password together with whatever
 * the function passed to it returns.
 */
export const addingRoutes = [
  route(
    'POST',
    '/organization/members/direct',
    { can: 'member.invite', body: directMemberRule },
    ({ member, body }) => addDirectly(member, body),
  ),
  route(
    'POST',
    '/organization/members/:colleague/temporary-password',
    { can: 'member.invite', sees: { colleague } },
    ({ member, colleague: { id, userId } }) => {
      // Refuses early, before it is looked up whether the person has signed in. The same check
      // comes again in newPassword at the moment the password is given.
      write(() => needChangeable(member, 'member.invite', id));
      return newPassword(member, id, userId);
    },
  ),
];

/**
 * The checks that need no account come first. The membership is made in the function that
 * giveTemporaryPassword calls with the user's id, so there is none if a check before it refuses.
 */
function addDirectly(
  member: Member,
  { displayName, email, role, temporaryPassword }: DirectMember,
): Promise<AddedMember> {
  const { organizationId } = member;
  needFreshSignIn(member);
  // Has to come before needNotOnTeam: somebody who is still waiting for a first sign-in is on the
  // team as well, and should get the answer that says how to make a new password.
  needNotAdded(organizationId, email);
  needNotOnTeam(organizationId, email);
  return giveTemporaryPassword({ name: displayName, email }, temporaryPassword, (userId) => {
    // Or whoever runs one organization could get into another one with the password.
    needOnlyHere(organizationId, userId);
    // The check above has to come first, since joining is what would tie the account to a second
    // organization.
    const { membershipId } = joinOrganization({ organizationId, userId, role });
    // They need none any more.
    withdrawInvitations(organizationId, membershipId, sql`not guest`);
    return { member: memberShown(member, membershipId) };
  });
}

/** Whoever never got the answer, and with it the password, adds them again. */
function needNotAdded(organizationId: string, email: string): void {
  // The stored address is put in small letters but the given one is not, so email must arrive in
  // small letters or nobody is found.
  const known = get<{ userId: string }>(
    sql`select userId from members join users on users.id = userId
        where organizationId = ${organizationId} and lower(email) = ${email}`,
  );
  // Somebody unknown, or who has signed in already, is passed on without a word. The next check in
  // addDirectly deals with colleagues.
  if (!known || !waitingForFirstSignIn([known.userId]).has(known.userId)) return;
  throw new Refusal(409, 'added', 'They were added already. Make a new password for them under Members.', [
    'email',
  ]);
}

/**
 * Works just for somebody who has not signed in yet. Afterwards the password is their own, and a
 * colleague must not be able to replace it.
 */
async function newPassword(member: Member, id: string, userId: string): Promise<TemporaryPassword> {
  const { organizationId } = member;
  if (!waitingForFirstSignIn([userId]).has(userId)) {
    throw new Refusal(409, 'signed_in', 'They have signed in and chosen a password of their own.');
  }
  // The name and address come from the account itself, so the request cannot direct the password
  // to another one.
  const person = get<{ name: string; email: string }>(
    sql`select displayName as name, lower(email) as email from users where id = ${userId}`,
  );
  // Giving the password is asynchronous, so the role or the memberships may have changed since the
  // route checked them. Both are checked here again, and a refusal stops it. Nothing is added to
  // the answer, which is the password alone.
  return giveTemporaryPassword(person ?? { name: '', email: '' }, '', () => {
    needChangeable(member, 'member.invite', id);
    needOnlyHere(organizationId, userId);
    emit({ organizationId }, { type: 'people' });
    return {};
  });
}

/**
 * One membership in any other organization is enough to refuse. Somebody in both A and B gets no
 * new password from either, because it would open the other one too.
 */
function needOnlyHere(organizationId: string, userId: string): void {
  const elsewhere = sql`select 1 from members where userId = ${userId} and organizationId <> ${organizationId}`;
  if (get(elsewhere)) throw accountInUse();
}

/** Now there is somebody to greet. */
atFirstSignIn((userId) => {
  // Guests are left out: they are not on the team, so no channel greets them.
  const teams = all<{ id: string; organizationId: string }>(
    sql`select id, organizationId from members where userId = ${userId} and not guest`,
  );
  for (const { id, organizationId } of teams) {
    announceColleague(organizationId, id);
    // Open screens have to load the people again, because the member is no longer shown as waiting
    // for a first sign-in.
    emit({ organizationId }, { type: 'people' });
  }
});
