/** What calls give to team chat. */
import type { InChat } from '#web/chat/public/in-chat.ts';
import { onDemand } from '#web/foundation/on-demand.tsx';

/**
 * Both parts are dynamic imports, so team chat can know of the card and the button without loading
 * their code beforehand.
 */
export const inChat: InChat = {
  cards: {
    call: {
      place: 'text',
      Card: onDemand(async () => (await import('./chat/call-card.tsx')).CallCardView),
    },
  },
  HeadButton: onDemand(
    async () => (await import('./chat/conversation-call-button.tsx')).ConversationCallButton,
  ),
};
