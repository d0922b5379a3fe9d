/** What people do with replies that wait, their own and their colleagues'. */
import { write } from '#server/core/database.ts';
import { route } from '#server/core/routes.ts';
import { moveHoldRule } from '#shared/rules/tickets.ts';
import { needTicket } from '../public/access.ts';
import { changed } from '../ticket/edit-routes.ts';
import { ticketFor } from '../ticket/ticket.ts';
import { deliver } from './delivering.ts';
import { moveHold, needHold, undoHold } from './holds.ts';
import { letGo, tryAgain } from './sending.ts';

const can = 'ticket.work';

export const holdRoutes = [
  route('POST', '/tickets/:id/holds/:holdId/undo', { can }, ({ member, path }) =>
    changed(member, path.id, () => undoHold(path.id, path.holdId)),
  ),
  route('PATCH', '/tickets/:id/holds/:holdId', { can, body: moveHoldRule }, ({ member, path, body }) =>
    changed(member, path.id, () => moveHold(path.id, path.holdId, body.sendAt)),
  ),
  // These two answer once the mail server has, so that people read what really happened.
  route('POST', '/tickets/:id/holds/:holdId/send', { can }, async ({ member, path }) => {
    const messageId = write(() => {
      needTicket(member, path.id);
      return letGo(needHold(path.id, path.holdId));
    });
    await deliver(messageId);
    return ticketFor(member, path.id);
  }),
  route('POST', '/tickets/:id/messages/:messageId/resend', { can }, async ({ member, path }) => {
    write(() => {
      needTicket(member, path.id);
      tryAgain(path.id, path.messageId, member.membershipId);
    });
    await deliver(path.messageId);
    return ticketFor(member, path.id);
  }),
];
