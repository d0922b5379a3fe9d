/** What presentations give to team chat. */
import type { InChat } from '#web/chat/public/in-chat.ts';
import { onDemand } from '#web/foundation/on-demand.tsx';

/**
 * The card's code sits behind a dynamic import, so chat gets this object without loading the card.
 */
export const inChat: InChat = {
  cards: {
    presentation: {
      place: 'text',
      Card: onDemand(async () => (await import('./chat/presentation-card.tsx')).PresentationCardView),
    },
  },
};
