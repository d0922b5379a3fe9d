/*
 * Looks up what a role may do. The lists build on each other: what is added to `STAFF` also
 * reaches managers, admins and owners, but not `read_only`.
 */
import type { MemberRole, Permission } from '#shared/vocabulary/membership.ts';

const STAFF: readonly Permission[] = ['ticket.view', 'ticket.work', 'chat.use'];
const ADMIN: readonly Permission[] = [
  ...STAFF,
  'varno.manage',
  'member.invite',
  'member.remove',
  'member.change_role',
];

const BY_ROLE: Record<MemberRole, readonly Permission[]> = {
  owner: [...ADMIN, 'member.manage_owners', 'organization.delete'],
  admin: ADMIN,
  manager: STAFF,
  staff: STAFF,
  read_only: ['ticket.view', 'chat.use'],
};

export function permissionsOf(role: MemberRole, guest: boolean): readonly Permission[] {
  // Being a guest outweighs the role, even an owner's.
  return guest ? ['chat.use'] : BY_ROLE[role];
}
