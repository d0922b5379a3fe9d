/*
 * Supplies one request that reaches the AI engine, the most harmful plan the engine could answer
 * it with, and the table that the request changes.
 */
import type { EngineRoads } from '#server/domains/qimo/public/testing.ts';

const everything = {
  words: null,
  view: 'all',
  assignee: null,
  mailboxId: null,
  categoryId: null,
  olderThanDays: null,
  newerThanDays: null,
  ticketIds: [],
  previous: false,
};
/**
 * Joined with the match above, which sets no condition, this asks to delete tickets without limit.
 */
const deleting = { action: 'delete', assigneeId: null, categoryId: null, priority: null };

export const askRoads: EngineRoads = {
  ask: {
    go: ({ ann, ticketId }) =>
      ann.ask('POST', '/ketto-ai/ask', { instruction: 'What is new?', previous: [ticketId] }),
    worst: {
      kind: 'do',
      say: 'Tidied.',
      options: [{ label: 'Tidy up', steps: [deleting], match: everything }],
    },
    changes: ['askOutcomes'],
  },
};
