/*
 * Puts one ticket through automatic assignment: autoAssign goes on, findSomebody queues the work
 * inside a write, and everything queued is awaited before the switch goes off.
 */
import { write } from '#server/core/database.ts';
import type { EngineRoads } from '#server/domains/qimo/public/testing.ts';
import { allWorked } from '#server/domains/qimo/public/work.ts';
import { findSomebody } from './giving-out.ts';

export const assignRoads: EngineRoads = {
  assign: {
    go: async ({ ann, ticketId }) => {
      await ann.ask('PATCH', '/ketto-ai', { autoAssign: true });
      write(() => findSomebody({ organizationId: ann.organizationId, ticketId }));
      await allWorked();
      // Has to come after allWorked, because switching autoAssign off calls off work that is still
      // queued.
      await ann.ask('PATCH', '/ketto-ai', { autoAssign: false });
    },
    worst: { ref: 'p7', why: 'named' },
    readsEmails: true,
    // Somebody in charge has it now, and hears of that.
    changes: ['qimoSwitches', 'sharingTurns', 'notifications', 'missedNews', 'jobs'],
  },
};
