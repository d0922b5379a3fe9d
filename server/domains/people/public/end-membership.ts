import { tellOfEnd } from '#server/core/areas.ts';
import { now } from '#server/core/clock.ts';
import { all, get, run, type Sql, sql, whenWritten, write } from '#server/core/database.ts';
import { closeStreamsOf } from '#server/core/event-streams.ts';
import { emit } from '#server/core/live-events.ts';
import { leaveWork } from './left-work.ts';

/**
 * Somebody leaves an organization, or is taken out of it. They reach nothing there from now on, while what they wrote
 * keeps their name and what they were at work on waits to be handed over. Answers whether they were in it.
 */
export function endMembership(membershipId: string): boolean {
  return write(() => {
    const ended = get<{ organizationId: string; userId: string; guest: number }>(
      sql`update memberships set leftAt = ${now()} where id = ${membershipId} and leftAt is null
          returning organizationId, userId, guest`,
    );
    if (!ended) return false;
    const { organizationId, userId } = ended;
    // Before anything is told.
    leavePages(sql`userId = ${userId} and organizationId = ${organizationId}`);
    if (!ended.guest) leaveWork(membershipId, organizationId);
    tellOfEnd('membership', { organizationId, membershipId });
    emit({ organizationId }, { type: 'people' });
    return true;
  });
}

/** Part of the write that ends an organization: nobody is in it any more. */
export function endAllMemberships(organizationId: string): void {
  run(
    sql`update memberships set leftAt = ${now()} where organizationId = ${organizationId} and leftAt is null`,
  );
  leavePages(sql`organizationId = ${organizationId}`);
}

/** The open pages of these sessions ask again, and learn that they have to choose another organization. */
function leavePages(which: Sql): void {
  const sessions = all<{ id: string }>(
    sql`update sessions set organizationId = null where ${which} returning id`,
  );
  whenWritten(() => sessions.forEach(({ id }) => closeStreamsOf(id)));
}
