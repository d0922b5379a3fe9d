/*
 * Gives the chat a bar whose module comes through a dynamic import.
 */
import type { InChat } from '#web/chat/public/in-chat.ts';
import { onDemand } from '#web/foundation/on-demand.tsx';

export const inChat: InChat = {
  Bar: onDemand(async () => (await import('./playing/now-playing-bar.tsx')).NowPlayingBar),
};
