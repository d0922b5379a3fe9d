import { z } from 'zod';
import { MEMBER_ROLES } from '../vocabulary/membership.ts';
import { INVITABLE_ROLES } from '../vocabulary/organizations.ts';
import { countFromText, emailAddress, id, text, trimmedText } from './form.ts';

/** GET /organization/members */
export const membersQuery = z.object({
  limit: countFromText({ least: 1, most: 100, byDefault: 100 }),
  after: id.optional(),
});

export const memberRoleRule = z.object({ role: z.enum(MEMBER_ROLES) });

/** The account service looks at name and password: an empty password asks it to make one. */
export const directMemberRule = z.object({
  displayName: trimmedText(0, 200),
  email: emailAddress,
  role: z.enum(INVITABLE_ROLES),
  temporaryPassword: text(0, 500).default(''),
});
export type DirectMember = z.output<typeof directMemberRule>;

const target = z.object({ product: text(1, 100), orgId: text(1, 200) });

/** Which of the other apps are to remove somebody too. */
export const removeElsewhereRule = z.object({ targets: z.array(target).min(1).max(50) });

export const removalStatusRule = z.object({ ids: z.array(id).max(50) });
