import { randomUUID } from 'node:crypto';
import { fromNow } from '#server/core/clock.ts';
import { insert } from '#server/core/database.ts';
import type { MemberRole } from '#shared/vocabulary/membership.ts';

/** The demo company: who works there, as what. */
const MARLOW_FINCH: readonly [name: string, role: MemberRole][] = [
  ['Nora Finch', 'owner'],
  ['Priya Nair', 'manager'],
  ['Ben Marlow', 'staff'],
];

export function writeDemoPeople(): void {
  const organizationId = randomUUID();
  insert('organizations', { id: organizationId, name: 'Marlow & Finch', createdAt: fromNow(0) });
  for (const [name, role] of MARLOW_FINCH) {
    const userId = randomUUID();
    const email = `${name.split(' ')[0]?.toLowerCase()}@marlowfinch.example`;
    insert('users', { id: userId, displayName: name, email, createdAt: fromNow(0) });
    insert('memberships', { id: randomUUID(), organizationId, userId, role, createdAt: fromNow(0) });
  }
}
