/*
 * Hands the chat what games add to it: two kinds of card and the recess command. The components
 * are wrapped in onDemand with dynamic imports. Whether the command can be used depends on the
 * conversation and on the settings in the cache.
 */
import { Leaf } from 'lucide-react';
import type { InChat } from '#web/chat/public/in-chat.ts';
import { onDemand } from '#web/foundation/on-demand.tsx';
import { vavadoSettingsQuery } from '#web/foundation/queries.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { hasRecess } from '#web/foundation/switched-off.ts';
import { hasPlayers } from './dialog/game-place.ts';

export const inChat: InChat = {
  cards: {
    groupGame: {
      place: 'text',
      Card: onDemand(async () => (await import('./group/group-game-card.tsx')).GroupGameCard),
    },
    game: { place: 'text', Card: onDemand(async () => (await import('./card/game-card.tsx')).GameCard) },
  },
  commands: {
    recess: {
      icon: <Leaf />,
      isShort: true,
      isUsable: ({ conversation, inThread }) => {
        // Reads the cache without fetching. Before the settings are there, breathing counts as on,
        // and hasRecess decides with undefined.
        const settings = appQueryCache.getQueryData(vavadoSettingsQuery.queryKey);
        // One can breathe alone.
        const hasUse = hasPlayers(conversation) || settings?.recessBreathe !== false;
        return !inThread && conversation.kind !== 'ticket' && hasUse && hasRecess(settings);
      },
      Dialog: onDemand(async () => (await import('./dialog/recess-dialog.tsx')).RecessDialog),
    },
  },
};
