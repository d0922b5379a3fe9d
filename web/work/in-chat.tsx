/*
 * Gives the chat its `tasks` card, whose code is imported only on demand.
 */
import type { InChat } from '#web/chat/public/in-chat.ts';
import { onDemand } from '#web/foundation/on-demand.tsx';

export const inChat: InChat = {
  cards: {
    tasks: { place: 'text', Card: onDemand(async () => (await import('./tasks-card.tsx')).TasksCard) },
  },
};
