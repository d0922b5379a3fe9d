/** What people do with a message that is on a ticket. */
import { route } from '#server/core/routes.ts';
import { recallRule, ticketReactionRule } from '#shared/rules/tickets.ts';
import { needTicket } from '../public/access.ts';
import { changed } from '../ticket/edit-routes.ts';
import { ticketFor } from '../ticket/ticket.ts';
import { react, removeReaction } from './reactions.ts';
import { recallMessage } from './recalls.ts';

const can = 'ticket.work';

export const messageRoutes = [
  route(
    'POST',
    '/tickets/:id/messages/:messageId/recall',
    { can, body: recallRule },
    ({ member, path, body }) =>
      changed(member, path.id, () => recallMessage(member, path.id, path.messageId, body.text)),
  ),
  route(
    'POST',
    '/tickets/:id/messages/:messageId/reactions',
    { can, body: ticketReactionRule },
    async ({ member, path, body }) => {
      needTicket(member, path.id);
      await react(member, path.id, path.messageId, body.emoji);
      return ticketFor(member, path.id);
    },
  ),
  route('DELETE', '/tickets/:id/messages/:messageId/reactions/:emoji', { can }, ({ member, path }) =>
    changed(member, path.id, () => removeReaction(member, path.id, path.messageId, path.emoji)),
  ),
];
