/** What tickets give to team chat. */
import type { InChat } from '#web/chat/public/in-chat.ts';
import { onDemand } from '#web/foundation/on-demand.tsx';

export const inChat: InChat = {
  cards: {
    ticket: {
      place: 'message',
      isChangedBy: (card, event) =>
        card.visible && event.type === 'ticket' && [event.ticketId, ...(event.more ?? [])].includes(card.id),
      Card: onDemand(async () => (await import('./ticket/chat-ticket-card.tsx')).ChatTicketCard),
    },
    createdTicket: {
      place: 'foot',
      Card: onDemand(async () => (await import('./ticket/created-ticket.tsx')).CreatedTicketLine),
    },
  },
};
