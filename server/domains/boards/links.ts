/** Notes that stand for tickets: whether those are done, and done or not at a press. */
import type { Member } from '#server/core/accounts.ts';
import { all, insert, sql, write } from '#server/core/database.ts';
import { recordOf } from '#server/core/records.ts';
import { route } from '#server/core/routes.ts';
import { visibleTicket, visibleTickets } from '#server/domains/tickets/public/access.ts';
import { setTicketDone } from '#server/domains/tickets/public/done.ts';
import type { BoardLink } from '#shared/records/boards.ts';
import { boardLinkRule } from '#shared/rules/boards.ts';
import { visibleBoard } from './boards.ts';

/** For whoever does not see the ticket, the note is a note. */
const linkedNote = recordOf<{ ticketId: string }>(
  sql`boardLinks`,
  (member, { board }) => sql`boardId = ${board}
      and exists (select 1 from tickets where tickets.id = ticketId and ${visibleTickets(member)})`,
);

export const linkRoutes = [
  route('GET', '/boards/:board/links', { sees: { board: visibleBoard } }, ({ member, board }) => ({
    links: linksFor(member, board.id),
  })),
  route(
    'POST',
    '/boards/:board/links/:note',
    { can: 'ticket.work', sees: { board: visibleBoard, note: linkedNote }, body: boardLinkRule },
    ({ member, note, body: { done } }) => {
      const ticket = visibleTicket(note.ticketId, member);
      write(() => setTicketDone(member, ticket.id, done));
      return { done };
    },
  ),
];

function linksFor(member: Member, boardId: string): BoardLink[] {
  const rows = all<{ itemId: string; ticketId: string; done: number }>(
    sql`select boardLinks.id as itemId, ticketId, tickets.status = 'done' as done
        from boardLinks join tickets on tickets.id = ticketId
        where boardId = ${boardId} and ${visibleTickets(member)}`,
  );
  const canTick = member.permissions.includes('ticket.work');
  return rows.map(({ itemId, ticketId, done }) => ({
    itemId,
    kind: 'ticket',
    done: done === 1,
    canTick,
    url: `/app/tickets/${ticketId}`,
  }));
}

/** Part of a write: from now on the note stands for the ticket. */
export const linkNote = (boardId: string, id: string, ticketId: string): void =>
  insert('boardLinks', { boardId, id, ticketId });
