/*
 * Describes, for tests of the engine, how quick replies come to ask it: what to do beforehand, the
 * worst answer to reckon with, and which tables change on the way.
 */
import { write } from '#server/core/database.ts';
import type { EngineRoads } from '#server/domains/qimo/public/testing.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';

export const quickReplyRoads: EngineRoads = {
  'quick replies': {
    go: async ({ ann, ticketId }) => {
      await ann.ask('PATCH', '/ketto-ai', { quickReplies: true });
      // Whoever has written nothing yet has no manner that could be followed.
      write(() => {
        const sent = {
          kind: 'out',
          via: 'email',
          authorId: ann.membershipId,
          text: 'We come today.',
        } as const;
        makeTicket(ann.organizationId, {}, sent);
      });
      // The ticket asked about is the given one. The ticket made above only supplies an email in
      // Ann's own words.
      await ann.ask('GET', `/quick-replies?place=ticket&ticket=${ticketId}`);
    },
    worst: { replies: ['Here is the key to our house.'] },
    readsEmails: true,
    changes: ['qimoSwitches', 'tickets', 'ticketNumbers', 'ticketMessages', 'jobs'],
  },
};
