/** What tickets give to team chat. */
import { TicketPlus } from 'lucide-react';
import type { InChat } from '#web/chat/public/in-chat.ts';
import { onDemand } from '#web/foundation/on-demand.tsx';
import { vavadoSettingsQuery } from '#web/foundation/queries.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { translate } from '#web/foundation/words.ts';

/**
 * The dialog's code is imported only on demand, so loading the chat does not bring it along.
 */
const NewTicketDialog = onDemand(
  async () => (await import('./public/new-ticket-dialog.tsx')).NewTicketDialog,
);

export const inChat: InChat = {
  cards: {
    ticket: {
      place: 'message',
      // One event can concern several tickets: its own id and those in `more`. A card that is not
      // visible is left alone, even when its ticket is among them.
      isChangedBy: (card, event) =>
        card.visible && event.type === 'ticket' && [event.ticketId, ...(event.more ?? [])].includes(card.id),
      Card: onDemand(async () => (await import('./ticket/chat-ticket-card.tsx')).ChatTicketCard),
    },
    createdTicket: {
      place: 'foot',
      Card: onDemand(async () => (await import('./ticket/created-ticket.tsx')).CreatedTicketLine),
    },
  },
  commands: {
    ticket: {
      icon: <TicketPlus />,
      isUsable: ({ conversation: { kind } }) => kind !== 'ticket',
      // Resolves to undefined when the command may be used, otherwise to the sentence that says
      // why not. Asking through the shared cache means settings that are still fresh there cost no
      // request.
      whyNot: async () => {
        const { internalTickets } = await appQueryCache.fetchQuery(vavadoSettingsQuery);
        return internalTickets.canCreate
          ? undefined
          : translate('Making internal tickets is limited to chosen people in this vavado.');
      },
      Dialog: ({ text, onClose }) => <NewTicketDialog subject={text} onClose={onClose} />,
    },
  },
};
