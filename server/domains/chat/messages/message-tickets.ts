/** Tickets that the team makes from what it said. */
import type { Member } from '#server/core/accounts.ts';
import { get, run, sql, write } from '#server/core/database.ts';
import { forbidden } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import { visibleTicket } from '#server/domains/tickets/public/access.ts';
import { openInternalTicket } from '#server/domains/tickets/public/internal-ticket.ts';
import type { ChatMessage } from '#shared/records/chat.ts';
import type { CreatedTicket } from '#shared/records/ticket-card.ts';
import { type MessageTicket, messageTicketRule } from '#shared/rules/chat.ts';
import { writerName } from '#shared/vocabulary/chat-messages.ts';
import { discussionOf } from '../conversations/discussions.ts';
import { addMessage } from '../public/add-message.ts';
import { addCard } from '../public/cards.ts';
import { tellOfChange } from '../public/news.ts';
import { wholeMessage } from './messages.ts';

/**
 * The name is also the field that `asMessage` looks at: a message that shows this card cannot be
 * made into a ticket again.
 */
const CARD = 'createdTicket';

export const messageTicketRoutes = [
  route(
    'POST',
    '/chat/messages/:message/ticket',
    { can: 'ticket.work', sees: { message: wholeMessage }, body: messageTicketRule },
    ({ member, message, body }) =>
      write(() => {
        // An existing ticket is looked for first, so asking again gives the same id and number.
        // Old or new, the ticket passes through `visibleTicket` for this member before anything is
        // returned.
        const { id, number } = visibleTicket(
          ticketFrom(message) ?? makeTicket(member, message, body),
          member,
        );
        return { ticket: { id, number } satisfies CreatedTicket };
      }),
  ),
];

/** A message becomes one ticket, however often somebody asks. One that was erased since does not count. */
const ticketFrom = ({ id }: ChatMessage): string | undefined =>
  get<{ id: string }>(
    sql`select tickets.id from messageCards join tickets on tickets.id = recordId
        where messageId = ${id} and name = ${CARD}`,
  )?.id;

/** Its discussion begins with the message. */
function makeTicket(member: Member, message: ChatMessage, ticket: MessageTicket): string {
  // The right is checked here and not at the route. A message that already has its ticket no
  // longer has this right, and a check at the route would refuse the very request that should get
  // the existing ticket.
  if (!message.can.makeTicket) throw forbidden('No ticket can be made from this message.');
  const { organizationId } = member;
  const ticketId = openInternalTicket(member, ticket, 'chat');
  // The discussion gets a copy of the text as it is now, with the writer's name and the message id
  // beside it. A later edit of the message does not change the copy.
  addMessage(discussionOf(ticketId, organizationId), {
    kind: 'system',
    text: message.text,
    extras: { source: { author: writerName(message), messageId: message.id } },
  });
  // By now `ticketFrom` has found no ticket, so a card that is still here points to one that was
  // erased. It makes room for the new card.
  run(sql`delete from messageCards where messageId = ${message.id} and name = ${CARD}`);
  addCard({ id: message.id, organizationId }, { name: CARD, recordId: ticketId });
  // Readers have to load the message again, because it now shows the card and may not become a
  // second ticket.
  tellOfChange(message);
  return ticketId;
}
