import { randomUUID } from 'node:crypto';
import { fromAreas } from '#server/core/areas.ts';
import { now } from '#server/core/clock.ts';
import { all, get, insert, run, sql, update, whenWritten } from '#server/core/database.ts';
import { closeStreamsOf } from '#server/core/event-streams.ts';
import { emit, resetPages } from '#server/core/live-events.ts';
import type { MemberRole } from '#shared/vocabulary/membership.ts';

type Joining = { organizationId: string; userId: string; role: MemberRole; guest?: boolean };

/**
 * Part of a write: somebody is in the organization from now on. A guest can become a colleague, a colleague does not
 * become a guest, and whoever had left gets their old membership, with their name on all they wrote. `isNew`: they were not
 * on the team before.
 */
export function joinOrganization({ organizationId, userId, role, guest = false }: Joining): {
  membershipId: string;
  isNew: boolean;
} {
  const known = get<{ id: string; leftAt: string | null; guest: number }>(
    sql`select id, leftAt, guest from memberships where organizationId = ${organizationId} and userId = ${userId}`,
  );
  const membershipId = known?.id ?? randomUUID();
  const leftAt = known?.leftAt ?? null;
  const isHere = known !== undefined && leftAt === null;
  if (isHere && (guest || !known.guest)) return { membershipId, isNew: false };
  if (!known) {
    insert('memberships', { id: membershipId, organizationId, userId, role, guest, createdAt: now() });
  } else {
    update('memberships', { role, guest, leftAt: null }, sql`id = ${membershipId}`);
    if (leftAt === null) openAnew(userId, organizationId, membershipId);
    else {
      run(sql`delete from leftWork where membershipId = ${membershipId}`);
      for (const [, comesBack] of fromAreas('atReturn')) comesBack({ membershipId, guest, leftAt });
    }
  }
  emit({ organizationId }, { type: 'people' });
  return { membershipId, isNew: !guest };
}

/** Their open pages are those of a guest, and so is what they hear. */
function openAnew(userId: string, organizationId: string, membershipId: string): void {
  const sessions = all<{ id: string }>(
    sql`select id from sessions where userId = ${userId} and organizationId = ${organizationId}`,
  );
  resetPages({ membershipIds: [membershipId] });
  whenWritten(() => sessions.forEach(({ id }) => closeStreamsOf(id)));
}
