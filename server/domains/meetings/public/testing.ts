import { randomUUID } from 'node:crypto';
import { now } from '#server/core/clock.ts';
import { insert, type Value, write } from '#server/core/database.ts';
import { meetingAnnouncementText } from '#shared/vocabulary/meetings.ts';

type Host = { organizationId: string; membershipId: string };

/** A meeting that is being recorded, unless told otherwise. */
export function makeMeeting(
  { organizationId, membershipId }: Host,
  more: Record<string, Value> = {},
): string {
  const id = randomUUID();
  const at = now();
  const common = { organizationId, hostId: membershipId, announcement: meetingAnnouncementText };
  write(() => insert('meetings', { id, ...common, createdAt: at, announcedAt: at, ...more }));
  return id;
}
