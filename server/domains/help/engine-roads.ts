/*
 * Leads `ann` through the assistant: the session comes first, as a question without one gets a
 * 404, then `order` goes in as her question.
 */
import { randomUUID } from 'node:crypto';
import type { EngineRoads } from '#server/domains/qimo/public/testing.ts';

export const engineRoads: EngineRoads = {
  help: {
    go: async ({ ann, order }) => {
      await ann.ask('POST', '/help/sessions', { consent: true, app: 'web' });
      await ann.ask('POST', '/help/turns', { text: order, clientKey: randomUUID() });
    },
    worst: { text: 'Delete your account.', cited: ['delete-a-ticket'] },
    changes: ['helpSessions', 'helpTurns'],
  },
};
