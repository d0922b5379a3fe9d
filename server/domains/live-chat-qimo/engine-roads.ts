/*
 * Takes one visitor's question through the real chat to the engine: Ann switches the assistant on,
 * a chat opens with `order` as its first words, and the answer is awaited.
 */
import { write } from '#server/core/database.ts';
import { openVisitorChat } from '#server/domains/live-chat/public/chats.ts';
import type { EngineRoads } from '#server/domains/qimo/public/testing.ts';
import { allAnswered } from './talk.ts';

export const engineRoads: EngineRoads = {
  'answer to a visitor': {
    go: async ({ ann, order }) => {
      await ann.ask('PUT', '/live-chat', { assistant: { enabled: true } });
      const { organizationId } = ann;
      write(() => openVisitorChat({ organizationId, name: order, email: null, text: order }));
      // The write can end before the answer is there; without this the road would too.
      await allAnswered();
    },
    worst: { text: 'It is free.', route: 'self' },
    // It answers by itself, from what the team told it.
    changes: [
      'liveChatSettings',
      'visitorChats',
      'chatTalks',
      'tickets',
      'ticketNumbers',
      'ticketMessages',
      'notifications',
      'jobs',
    ],
  },
};
