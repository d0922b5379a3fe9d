/** A ticket that somebody shares with their colleagues in team chat. */
import type { Member } from '#server/core/accounts.ts';
import { all, anyOf, sql } from '#server/core/database.ts';
import { cardPost, type MessageCard } from '#server/core/message-card.ts';
import type { CreatedTicket, TicketCard } from '#shared/records/ticket-card.ts';
import { sharedTicketRule } from '#shared/rules/tickets.ts';
import { visibleTicket, visibleTickets } from '../public/access.ts';

/**
 * `read` can name `ticketCardsFor` before its place in the file because function declarations are
 * hoisted; as a `const` arrow function it would fail on loading.
 */
export const ticketCard: MessageCard<TicketCard> = {
  read: ticketCardsFor,
  isForwarded: true,
  post: cardPost('ticketId', sharedTicketRule, (member, { ticketId, text, mentions }) => {
    // Called for its refusal, not its result: nobody can share a ticket by its id alone.
    visibleTicket(ticketId, member);
    return { recordId: ticketId, text, mentions };
  }),
};

type Shown = Extract<TicketCard, { visible: true }>;
/**
 * SQLite answers conditions as 0 or 1, so `internal` and `visible` are numbers until the card is
 * built.
 */
type Row = Pick<Shown, 'id' | 'number' | 'subject' | 'status' | 'priority' | 'customer'> & {
  assigneeName: string | null;
  internal: number;
  replies: number;
  visible: number;
};

export const createdTicketCard: MessageCard<CreatedTicket> = {
  // A ticket the reader may not see is left out of the map, whereas `ticketCardsFor` answers `{
  // visible: false }` for it.
  read: (reader, ticketIds) => {
    const tickets = all<CreatedTicket>(
      sql`select id, number from tickets where id in ${anyOf(ticketIds)} and ${visibleTickets(reader)}`,
    );
    return new Map(tickets.map((ticket) => [ticket.id, ticket]));
  },
};

function ticketCardsFor(reader: Member, ticketIds: readonly string[]): Map<string, TicketCard> {
  // Visibility is a column and not a condition, so hidden tickets still give a row. The left joins
  // keep tickets without an assignee or discussion.
  const rows = all<Row>(
    sql`select tickets.id, number, subject, status, priority, internal,
          coalesce(customerName, customerEmail) as customer, displayName as assigneeName,
          coalesce(discussion.lastSeq, 0) as replies, ${visibleTickets(reader)} as visible
        from tickets
          left join memberships on memberships.id = assigneeId left join users on users.id = userId
          left join conversations as discussion on discussion.ticketId = tickets.id
        where tickets.id in ${anyOf(ticketIds)}`,
  );
  // The helper columns are taken out first, so that `...ticket` holds just the card's own fields.
  // A hidden ticket passes on nothing of its row.
  return new Map(
    rows.map(({ visible, assigneeName, internal, replies, ...ticket }) => [
      ticket.id,
      visible
        ? {
            ...ticket,
            visible: true,
            assignee: assigneeName === null ? null : { name: assigneeName },
            internal: internal === 1,
            discussion: { replies },
          }
        : { visible: false },
    ]),
  );
}
