/** An owner is never invited: members become one. */
export const INVITABLE_ROLES = ['admin', 'manager', 'staff', 'read_only'] as const;
export type InvitableRole = (typeof INVITABLE_ROLES)[number];

export const ORGANIZATION_LIMITS = { name: 160, address: 400, phone: 40, email: 254, website: 200 } as const;
