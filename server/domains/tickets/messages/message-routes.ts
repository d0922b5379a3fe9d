/** What people do with a message that is on a ticket. */
import { route } from '#server/core/routes.ts';
import { recallRule, ticketReactionRule } from '#shared/rules/tickets.ts';
import { visibleTicket } from '../public/access.ts';
import { changed } from '../ticket/edit-routes.ts';
import { ticketFor } from '../ticket/ticket.ts';
import { messageOnTicket } from './messages.ts';
import { react, removeReaction } from './reactions.ts';
import { recallMessage } from './recalls.ts';

const can = 'ticket.work';
/**
 * `messageOnTicket` looks for the message among those of the ticket in the path, so an id from
 * another ticket is not found.
 */
const sees = { ticket: visibleTicket, message: messageOnTicket };

/**
 * Every route answers with the ticket as the member sees it after the change, so the caller need
 * not fetch it again.
 */
export const messageRoutes = [
  route(
    'POST',
    '/tickets/:ticket/messages/:message/recall',
    { can, sees, body: recallRule },
    ({ member, ticket, message, body }) =>
      changed(member, ticket.id, () => recallMessage(member, ticket, message, body.text)),
  ),
  route(
    'POST',
    '/tickets/:ticket/messages/:message/reactions',
    { can, sees, body: ticketReactionRule },
    async ({ member, ticket, message, body }) => {
      // Reacting may send an email and has to be awaited, so it does not go through `changed` as
      // the other two do. If it throws, no ticket is read.
      await react(member, ticket.id, message.id, body.emoji);
      return ticketFor(member, ticket.id);
    },
  ),
  route(
    'DELETE',
    '/tickets/:ticket/messages/:message/reactions/:emoji',
    { can, sees: { ...sees, emoji: String } },
    ({ member, ticket, message, emoji }) =>
      changed(member, ticket.id, () => removeReaction(member, message, emoji)),
  ),
];
