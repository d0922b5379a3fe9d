import { randomUUID } from 'node:crypto';
import { now } from '#server/core/clock.ts';
import { all, insert, sql } from '#server/core/database.ts';

export function writeDemoChat(): void {
  for (const { id: organizationId } of all<{ id: string }>(sql`select id from organizations`)) {
    const conversationId = randomUUID();
    insert('conversations', {
      id: conversationId,
      organizationId,
      kind: 'channel',
      name: 'front-desk',
      createdAt: now(),
    });
    for (const { id } of all<{ id: string }>(
      sql`select id from memberships where organizationId = ${organizationId}`,
    )) {
      insert('conversationMembers', { conversationId, membershipId: id, organizationId, joinedAt: now() });
    }
  }
}
