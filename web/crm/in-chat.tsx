/** What the CRM gives to team chat. */
import type { InChat } from '#web/chat/public/in-chat.ts';
import { onDemand } from '#web/foundation/on-demand.tsx';

export const inChat: InChat = {
  cards: {
    crmCard: {
      place: 'message',
      Card: onDemand(async () => (await import('./public/crm-card.tsx')).CrmCardView),
    },
  },
};
