/*
 * Plugs polls into the chat with a card and a command, whose components are imported through
 * `onDemand` instead of along with this module.
 */
import { ChartBar } from 'lucide-react';
import type { InChat } from '#web/chat/public/in-chat.ts';
import { onDemand } from '#web/foundation/on-demand.tsx';

export const inChat: InChat = {
  cards: {
    poll: { place: 'text', Card: onDemand(async () => (await import('./poll-card.tsx')).PollCard) },
  },
  commands: {
    poll: {
      icon: <ChartBar />,
      // Both must hold: a channel passes, but not a thread within it.
      isUsable: ({ conversation: { kind }, inThread }) => kind !== 'ticket' && !inThread,
      Dialog: onDemand(async () => (await import('./new-poll-dialog.tsx')).NewPollDialog),
    },
  },
};
