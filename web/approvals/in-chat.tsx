/*
 * Registers the approval card and the command that opens a new request with the chat, each loading
 * its code through `onDemand`.
 */
import { BadgeCheck } from 'lucide-react';
import type { InChat } from '#web/chat/public/in-chat.ts';
import { onDemand } from '#web/foundation/on-demand.tsx';

export const inChat: InChat = {
  cards: {
    approval: {
      place: 'text',
      Card: onDemand(async () => (await import('./card/approval-card.tsx')).ApprovalCard),
    },
  },
  commands: {
    approval: {
      icon: <BadgeCheck />,
      // Both conditions must hold: tickets and threads do not offer the command.
      isUsable: ({ conversation: { kind }, inThread }) => kind !== 'ticket' && !inThread,
      Dialog: onDemand(
        async () => (await import('./request/approval-request-dialog.tsx')).ApprovalRequestDialog,
      ),
    },
  },
};
