/** What people do with replies that wait, their own and their colleagues'. */
import { write } from '#server/core/database.ts';
import { route } from '#server/core/routes.ts';
import { moveHoldRule } from '#shared/rules/tickets.ts';
import { messageOnTicket } from '../messages/messages.ts';
import { visibleTicket } from '../public/access.ts';
import { changed } from '../ticket/edit-routes.ts';
import { ticketFor } from '../ticket/ticket.ts';
import { deliver } from './delivering.ts';
import { holdToUndo, moveHold, undoHold, waitingHold } from './holds.ts';
import { letGo, tryAgain } from './sending.ts';

/**
 * `waitingHold` looks for the id, the ticket and an empty `messageId` together, so a hold of
 * another ticket, or one that has become a message, is refused with 409.
 */
const onHold = { can: 'ticket.work', sees: { ticket: visibleTicket, hold: waitingHold } } as const;

const onMessage = { can: 'ticket.work', sees: { ticket: visibleTicket, message: messageOnTicket } } as const;

/**
 * In the undo route `hold` is undefined when this member has undone it before: `undoHold` is
 * skipped and the repeated request gets the ordinary answer.
 */
export const holdRoutes = [
  route(
    'POST',
    '/tickets/:ticket/holds/:hold/undo',
    { can: 'ticket.work', sees: { ticket: visibleTicket, hold: holdToUndo } },
    ({ member, ticket, hold }) => changed(member, ticket.id, () => hold && undoHold(hold, member)),
  ),
  route(
    'PATCH',
    '/tickets/:ticket/holds/:hold',
    { ...onHold, body: moveHoldRule },
    ({ member, ticket, hold, body }) => changed(member, ticket.id, () => moveHold(hold, body.sendAt)),
  ),
  // These two answer once the mail server has, so that people read what really happened.
  route('POST', '/tickets/:ticket/holds/:hold/send', onHold, async ({ member, ticket, hold }) => {
    // The write is over before `deliver` begins, so no transaction stays open while the mail is
    // awaited.
    const messageId = write(() => letGo(hold));
    await deliver(messageId);
    // Read after delivery, so the answer has what came of it.
    return ticketFor(member, ticket.id);
  }),
  route(
    'POST',
    '/tickets/:ticket/messages/:message/resend',
    onMessage,
    async ({ member, ticket, message }) => {
      // The message keeps its id: the same one is delivered again.
      write(() => tryAgain(message.id, member.membershipId));
      await deliver(message.id);
      return ticketFor(member, ticket.id);
    },
  ),
];
