/** Who is on the team, with which role, and for how long. */
import { type Member, memberOf } from '#server/core/accounts.ts';
import { all, type Sql, sql, write } from '#server/core/database.ts';
import { needFreshSignIn } from '#server/core/fresh-sign-in.ts';
import { ofOrganization, recordOf } from '#server/core/records.ts';
import { forbidden, Refusal } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import { endMembership } from '#server/domains/people/public/end-membership.ts';
import { giveRole } from '#server/domains/people/public/members.ts';
import { waitingForFirstSignIn } from '#server/outside/halvo-account/temporary-passwords.ts';
import type { TeamMember, TeamMembers } from '#shared/records/team.ts';
import { memberRoleRule, membersQuery } from '#shared/rules/team.ts';
import type { MemberRole, Permission } from '#shared/vocabulary/membership.ts';

type ColleagueRow = { userId: string; organizationId: string; role: MemberRole; guest: number };

/**
 * Looks among the members of the asker's own organization, so an id from another one is not found.
 */
export const colleague = recordOf<ColleagueRow>(
  sql`members`,
  ofOrganization,
  'This person is not on the team any more.',
);

export const memberRoutes = [
  route('GET', '/organization/members', { query: membersQuery }, ({ member, query }): TeamMembers => {
    // One row more than asked for is read, only to learn whether there is a next page. With a
    // limit of 2 and 3 rows found, two are answered and `next` is the id of the second; with 2
    // rows found, `next` is null.
    const { limit, after } = query;
    const from = after === undefined ? sql`true` : isAfter(after);
    const rows = membersWhere(member, from, limit + 1);
    const data = rows.slice(0, limit);
    return { data, next: rows.length > limit ? (data.at(-1)?.id ?? null) : null };
  }),
  route(
    'PATCH',
    '/organization/members/:colleague',
    { can: 'member.change_role', sees: { colleague }, body: memberRoleRule },
    ({ member, colleague: { id }, body }) => write(() => changeRole(member, id, body.role)),
  ),
  route(
    'DELETE',
    '/organization/members/:colleague',
    { can: 'member.remove', sees: { colleague } },
    ({ member, colleague: { id } }) =>
      write(() => {
        // Comes before the other checks, so an Owner who tries this hears the same as everybody
        // else. As nobody removes themselves and only an Owner removes an Owner, a removal always
        // leaves the one who did it, and needOtherOwner is not asked here.
        if (id === member.membershipId) throw new Refusal(422, 'oneself', 'You cannot remove yourself.');
        needChangeable(member, 'member.remove', id);
        endMembership(id);
      }),
  ),
];

/**
 * Runs inside the write of its route, so nothing changes between the checks and giveRole. The last
 * Owner matters only when an Owner loses that role: Owner to Owner passes without the question.
 */
function changeRole(member: Member, id: string, role: MemberRole): void {
  const { guest, organizationId, role: before } = needChangeable(member, 'member.change_role', id, role);
  if (guest) throw new Refusal(422, 'guest', 'Guests have no role. Invite them to the team instead.');
  if (before === 'owner' && role !== 'owner') needOtherOwner(organizationId, id);
  giveRole(organizationId, id, role);
}

/**
 * Part of the write that changes what somebody may do. Asks for everything anew: while the request was on its way, a colleague
 * may have changed either of the two.
 */
export function needChangeable(
  member: Member,
  permission: Permission,
  id: string,
  role?: MemberRole,
): ColleagueRow {
  // `member` is from the start of the request, and its permissions may be out of date. From here
  // on only `now` and `theirs` count.
  const now = memberOf(member);
  const theirs = colleague(id, member);
  if (!now?.permissions.includes(permission)) throw forbidden();
  // Both directions: taking the role from an Owner and giving it to somebody need the same extra
  // right. A removal passes no role, so there only the present one counts.
  const isOwners = theirs.role === 'owner' || role === 'owner';
  if (isOwners && !now.permissions.includes('member.manage_owners')) {
    throw forbidden('Only Owners decide about Owners.');
  }
  // Last, so that nobody is asked to sign in again for something they may not do anyway.
  needFreshSignIn(member);
  return theirs;
}

/** Whoever has never signed in may never do so, and nobody but an Owner could give them a new password. */
function needOtherOwner(organizationId: string, id: string): void {
  const others = all<{ userId: string }>(
    sql`select userId from members where organizationId = ${organizationId} and role = 'owner' and not guest and id <> ${id}`,
  ).map(({ userId }) => userId);
  // At least one other Owner must have signed in. With two others and one waiting, 2 > 1 lets the
  // change through; with one other who is waiting, 1 > 1 does not, and neither does 0 > 0 with no
  // others.
  if (others.length > waitingForFirstSignIn(others).size) return;
  throw new Refusal(
    409,
    'last_owner',
    others.length === 0
      ? 'There has to be an Owner. Make somebody else one first.'
      : 'There has to be an Owner. Nobody else who is one has signed in yet.',
  );
}

/** By name, as they stand in the list; ids tell people of the same name apart. */
const isAfter = (id: string): Sql =>
  sql`(displayName collate nocase, members.id) > (select displayName collate nocase, memberships.id
      from memberships join users on users.id = userId where memberships.id = ${id})`;

/** Guests are only for those who manage the organization: all others know them from their channels. */
function membersWhere(member: Member, condition: Sql, limit: number): TeamMember[] {
  // The condition and the limit come on top of the organization and the rule about guests, so no
  // caller can get round these.
  const rows = all<Omit<TeamMember, 'guest' | 'firstSignIn'> & { guest: number }>(
    sql`select members.id, userId, displayName, email, role, guest, members.createdAt as joinedAt
        from members join users on users.id = userId
        where organizationId = ${member.organizationId} and (not guest or ${member.permissions.includes('varno.manage')})
          and ${condition}
        order by displayName collate nocase, members.id limit ${limit}`,
  );
  // Asked once for the whole page rather than once per person. The field firstSignIn is left out
  // for those who are not waiting.
  const waiting = waitingForFirstSignIn(rows.map(({ userId }) => userId));
  return rows.map((row) => {
    const firstSignIn = waiting.get(row.userId);
    return { ...row, guest: row.guest === 1, ...(firstSignIn && { firstSignIn }) };
  });
}

/**
 * For one person in the same shape as in the list. It follows the same rule about guests, so a
 * guest asked for by somebody without varno.manage throws as well.
 */
export function memberShown(member: Member, id: string): TeamMember {
  const [shown] = membersWhere(member, sql`members.id = ${id}`, 1);
  if (!shown) throw new Error('Whoever was just added is on the team.');
  return shown;
}
