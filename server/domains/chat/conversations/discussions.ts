/** What the team says among itself about a ticket. */
import { randomUUID } from 'node:crypto';
import type { Member } from '#server/core/accounts.ts';
import { now } from '#server/core/clock.ts';
import { all, get, insert, run, sql, write } from '#server/core/database.ts';
import { route } from '#server/core/routes.ts';
import { dropCarriersIn } from '#server/domains/files/public/carriers.ts';
import { expireLink } from '#server/domains/files/public/temp-links.ts';
import { visibleTicket } from '#server/domains/tickets/public/access.ts';
import { addMessage } from '../public/add-message.ts';
import { conversationFor } from './conversations.ts';

export const discussionRoutes = [
  route(
    'GET',
    '/tickets/:ticket/discussion',
    { can: 'ticket.view', key: 'read', sees: { ticket: visibleTicket } },
    ({ member, ticket }) => {
      const id = write(() => discussionOf(ticket.id, ticket.organizationId));
      return conversationFor(member, id);
    },
  ),
];

/** Part of a write: it begins when somebody first looks at it. */
export function discussionOf(ticketId: string, organizationId: string): string {
  const found = get<{ id: string }>(sql`select id from conversations where ticketId = ${ticketId}`);
  if (found) return found.id;
  const id = randomUUID();
  insert('conversations', { id, organizationId, kind: 'ticket', ticketId, createdAt: now() });
  return id;
}

/** Part of a write: the first words are those of whoever made the ticket. */
export function beginDiscussion(
  { organizationId, membershipId: authorId }: Member,
  ticketId: string,
  words: { text: string; fileIds: string[] },
): void {
  addMessage(discussionOf(ticketId, organizationId), { authorId, ...words });
}

/** Part of a write: with all that was said there, and the files that went with it. */
export function eraseDiscussion(ticketId: string): void {
  const discussion = get<{ id: string }>(sql`select id from conversations where ticketId = ${ticketId}`);
  if (!discussion) return;
  const links = all<{ id: string }>(
    sql`select tempLinks.id from tempLinks join messages on messages.id = messageId
        where conversationId = ${discussion.id}`,
  );
  for (const { id } of links) expireLink(id);
  dropCarriersIn(discussion.id);
  run(sql`delete from conversations where id = ${discussion.id}`);
}
