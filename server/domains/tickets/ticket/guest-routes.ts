/** People who were let in to one ticket, and can leave it or be taken out again. */
import { run, sql, write } from '#server/core/database.ts';
import { emit } from '#server/core/live-events.ts';
import { forbidden, notFound } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import { visibleTicket } from '../public/access.ts';
import { tellOfTicket } from './changes.ts';

export const guestRoutes = [
  route(
    'DELETE',
    '/tickets/:ticket/guests/:membershipId',
    { can: 'everyone', sees: { ticket: visibleTicket, membershipId: String } },
    ({ member, ticket, membershipId }) =>
      write(() => {
        const isOwn = membershipId === member.membershipId;
        if (!isOwn && !member.permissions.includes('ticket.work')) throw forbidden();
        const isRemoved = run(
          sql`delete from ticketGuests where ticketId = ${ticket.id} and membershipId = ${membershipId}`,
        );
        if (!isRemoved) throw notFound('They cannot see this ticket any more.');
        tellOfTicket(ticket.id);
        // They are not among those who hear of the ticket now, but may have it open.
        emit({ membershipIds: [membershipId] }, { type: 'ticket', ticketId: ticket.id });
      }),
  ),
];
