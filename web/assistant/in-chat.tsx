/*
 * Puts the launcher in the head of a conversation, except for tickets. Only a channel passes its
 * name on.
 */
import type { InChat } from '#web/chat/public/in-chat.ts';
import { SibboLauncher } from './public/sibbo-launcher.tsx';

export const inChat: InChat = {
  HeadButton: ({ conversation: { id, kind, name, title } }) => {
    if (kind === 'ticket') return null;
    const place =
      kind === 'channel' ? { kind, id, name: name ?? title } : { kind: 'chat' as const, id, name: null };
    // The key gives each conversation a fresh launcher, so a sheet left open does not carry over
    // to the next.
    return <SibboLauncher key={id} variant="head" place={place} />;
  },
};
