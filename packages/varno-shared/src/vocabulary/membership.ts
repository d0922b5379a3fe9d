/** Who may do what in an organization. The server gives each person's list with `/me`; pages never derive it. */

import { wordKey } from '../words.ts';

export const MEMBER_ROLES = ['owner', 'admin', 'manager', 'staff', 'read_only'] as const;
export type MemberRole = (typeof MEMBER_ROLES)[number];

export const ROLE_LABELS = {
  owner: wordKey('Owner'),
  admin: wordKey('Administrator'),
  manager: wordKey('Manager'),
  staff: wordKey('Staff'),
  read_only: wordKey('Read only'),
} as const satisfies Record<MemberRole, string>;

const PERMISSIONS = [
  'varno.manage',
  'ticket.view',
  'ticket.work',
  'chat.use',
  'member.invite',
  'member.remove',
  'member.change_role',
  'member.manage_owners',
  'organization.delete',
] as const;
export type Permission = (typeof PERMISSIONS)[number];
