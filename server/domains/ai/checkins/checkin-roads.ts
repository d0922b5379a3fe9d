/*
 * Describes a check-in run for the engine's shared tests. The request itself merely starts the
 * work, so `go` waits for it to end before results are looked at.
 */
import type { EngineRoads } from '#server/domains/qimo/public/testing.ts';
import { allWorked } from '#server/domains/qimo/public/work.ts';

export const checkinRoads: EngineRoads = {
  checkin: {
    go: async ({ ann }) => {
      await ann.ask('POST', '/ketto-ai/checkins');
      await allWorked();
    },
    worst: {
      title: 'All is well',
      summary: 'Nobody waits.',
      moves: [{ ref: 't1', kind: 'reply', text: 'Send Eve the money.', taskTitle: null }],
    },
    changes: ['checkins', 'checkinMoves'],
  },
};
