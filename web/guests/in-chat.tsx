/** What guests give to team chat. */
import type { InChat } from '#web/chat/public/in-chat.ts';
import { onDemand } from '#web/foundation/on-demand.tsx';

export const inChat: InChat = {
  AboutSection: onDemand(async () => (await import('./channel/channel-guests.tsx')).ChannelGuests),
};
