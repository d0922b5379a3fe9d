/** Inviting people to the team. */
import { randomUUID } from 'node:crypto';
import type { Member } from '#server/core/accounts.ts';
import { now } from '#server/core/clock.ts';
import { all, get, insert, run, sql, write } from '#server/core/database.ts';
import { emit } from '#server/core/live-events.ts';
import { Refusal } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import type { TeamInvitation, TeamInvitations, TeamInvited } from '#shared/records/team.ts';
import { inviteMemberRule, type MemberInvitation } from '#shared/rules/organizations.ts';
import { type InvitationRow, noteOfSending, sendAgain, sendLink } from './links.ts';

export const colleagueRoutes = [
  route('GET', '/organization/invitations', { can: 'member.invite' }, ({ member }): TeamInvitations => {
    // Shows the colleagues who have not joined yet, including those whose invitation has expired,
    // as the expiry is not part of the condition.
    const data = all<TeamInvitation>(
      sql`select id, email, role, createdAt, expiresAt from invitations
          where organizationId = ${member.organizationId} and not guest and acceptedById is null
          order by createdAt desc`,
    );
    return { data, addDirectly: true };
  }),
  route('POST', '/team/seats/invite', { can: 'member.invite', body: inviteMemberRule }, ({ member, body }) =>
    inviteColleague(member, body),
  ),
];

/**
 * The address has to come in lower case, as only the stored one is converted. Guests do not count
 * as on the team, which is what lets them be invited as colleagues.
 */
export function needNotOnTeam(organizationId: string, email: string): void {
  const isOnTeam = get(
    sql`select 1 from members join users on users.id = userId
        where organizationId = ${organizationId} and lower(email) = ${email} and not guest`,
  );
  if (isOnTeam) throw new Refusal(409, 'member', 'This person is on the team already.', ['email']);
}

/** Whoever is invited already gets a new link, to the role that is chosen now. Guests can become colleagues. */
async function inviteColleague(member: Member, { email, role }: MemberInvitation): Promise<TeamInvited> {
  const { organizationId } = member;
  needNotOnTeam(organizationId, email);
  // The same condition finds the waiting invitation and later deletes it. Leaving out guest
  // invitations keeps those to the same address untouched.
  const theirs = sql`organizationId = ${organizationId} and email = ${email} and not guest and acceptedById is null`;
  const earlier = get<InvitationRow>(sql`select * from invitations where ${theirs}`);
  // The row stays, and sendAgain gets the role chosen now, so a change from staff to manager
  // reaches the person with the new link.
  if (earlier) {
    await sendAgain(member, earlier, role);
    const note = `${email} was invited already, and gets a new link.`;
    return { invitation: { email }, note, ...noteOfSending(email) };
  }
  // The link is sent before anything is stored, outside the write. If sending throws, no
  // invitation remains that nobody received.
  const link = await sendLink(member, { email, role, guest: 0, channelIds: [] });
  write(() => {
    // The same request may have come a second time while the e-mail went. The newest link holds.
    run(sql`delete from invitations where ${theirs}`);
    // The time is taken after the sending. Of two requests at once, the one that writes last
    // deletes the other's row and puts its own in place, so one invitation is left.
    const by = { invitedById: member.membershipId, createdAt: now() };
    const invited = { id: randomUUID(), organizationId, email, role, guest: false, history: 'all' };
    insert('invitations', { ...invited, ...link, ...by });
    emit({ organizationId }, { type: 'people' });
  });
  return { invitation: { email }, ...noteOfSending(email) };
}
