/** What the team says among itself about a ticket. */
import { randomUUID } from 'node:crypto';
import { now } from '#server/core/clock.ts';
import { get, insert, sql, write } from '#server/core/database.ts';
import { route } from '#server/core/routes.ts';
import { needTicket } from '#server/domains/tickets/public/access.ts';
import { conversationFor } from './conversations.ts';

export const discussionRoutes = [
  route('GET', '/tickets/:id/discussion', { can: 'ticket.view' }, ({ member, path }) => {
    needTicket(member, path.id);
    const id = write(() => discussionOf(path.id, member.organizationId));
    return conversationFor(member, id);
  }),
];

/** Part of a write: it begins when somebody first looks at it. */
export function discussionOf(ticketId: string, organizationId: string): string {
  const found = get<{ id: string }>(sql`select id from conversations where ticketId = ${ticketId}`);
  if (found) return found.id;
  const id = randomUUID();
  insert('conversations', { id, organizationId, kind: 'ticket', ticketId, createdAt: now() });
  return id;
}
