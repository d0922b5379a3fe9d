/*
 * One query joins tickets with their assignee and discussion and filters by what the reader may
 * see, so an id that is unknown or hidden has no entry in the map.
 */
import type { Member } from '#server/core/accounts.ts';
import { all, anyOf, sql } from '#server/core/database.ts';
import { visibleTickets } from '#server/domains/tickets/public/access.ts';
import type { TicketCard } from '#shared/records/ticket-card.ts';

type Shown = Extract<TicketCard, { visible: true }>;
type Row = Pick<Shown, 'id' | 'number' | 'subject' | 'status' | 'priority' | 'customer'> & {
  assigneeName: string | null;
  internal: number;
  /**
   * The discussion's `lastSeq`, which `addMessage` raises by one for each message, those in
   * threads too: three messages and one reply make 4.
   */
  replies: number;
};

/** Shared tickets as they stand now, by their ids: those that the reader may see. */
export function ticketCardsFor(reader: Member, ticketIds: readonly string[]): Map<string, TicketCard> {
  if (ticketIds.length === 0) return new Map();
  // Left joins keep tickets that nobody is assigned to or that have no discussion: the name is
  // then null and the replies are 0.
  const rows = all<Row>(
    sql`select tickets.id, number, subject, status, priority, internal,
          coalesce(customerName, customerEmail) as customer, displayName as assigneeName,
          coalesce(discussion.lastSeq, 0) as replies
        from tickets
          left join memberships on memberships.id = assigneeId left join users on users.id = userId
          left join conversations as discussion on discussion.ticketId = tickets.id
        where tickets.id in ${anyOf(ticketIds)} and ${visibleTickets(reader)}`,
  );
  return new Map(
    rows.map(({ assigneeName, internal, replies, ...ticket }) => [
      ticket.id,
      {
        ...ticket,
        visible: true,
        assignee: assigneeName === null ? null : { name: assigneeName },
        internal: internal === 1,
        discussion: { replies },
      },
    ]),
  );
}
