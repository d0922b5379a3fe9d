/** What stands beside the conversation itself, and is fetched only when somebody wants it. */
import { Forward, Search, TicketPlus } from 'lucide-react';
import { canForward } from '#shared/vocabulary/chat-messages.ts';
import { wordKey } from '#shared/words.ts';
import { onDemand } from '#web/foundation/on-demand.tsx';
import { supportEntries } from '#web/help/public/in-message-menu.tsx';
import type { InChat } from './public/in-chat.ts';

/**
 * Built once when the module loads, so whatever depends on the person or the message has to be
 * asked later, through functions such as isOn. The panel and the dialogs are imported inside
 * functions for the same reason: loading this object does not load them. The menu entries stand in
 * order, with the support entries between forwarding and tickets.
 */
export const inChat: InChat = {
  panel: {
    name: 'find',
    icon: <Search />,
    label: wordKey('Search in this conversation'),
    Panel: onDemand(async () => (await import('./find/find-panel.tsx')).ConversationFindPanel),
  },
  messageMenu: [
    {
      icon: <Forward className="icon-flip" />,
      label: wordKey('Forward'),
      isOn: canForward,
      membersOnly: true,
      Dialog: onDemand(async () => (await import('./message-dialogs/forward-dialog.tsx')).ForwardDialog),
    },
    ...supportEntries,
    {
      icon: <TicketPlus />,
      label: wordKey('Create a ticket from this'),
      // Decided by the permission alone; the message itself is not looked at.
      isOn: ({ can }) => can.makeTicket,
      Dialog: onDemand(
        async () => (await import('./message-dialogs/ticket-dialog.tsx')).TicketFromMessageDialog,
      ),
    },
  ],
};
