/*
 * Makes a real record, or a set id, for the last parameter of a route, so that the route can be
 * called with an id that exists. Each maker gets the member it works for and returns the new id;
 * where a path has an earlier parameter, its value comes in as the second argument.
 */
import { randomUUID } from 'node:crypto';
import { now } from '#server/core/clock.ts';
import { insert, write } from '#server/core/database.ts';
import type { Examples } from '#server/core/testing.ts';
import { newSetId } from './quick-replies/outcomes.ts';

export const examples: Examples = {
  own: {
    '/quick-replies/:set': newSetId,
    '/ketto-ai/ask/replies/:batch': ({ organizationId, membershipId }) => {
      const id = randomUUID();
      write(() => insert('replyBatches', { id, organizationId, membershipId, createdAt: now() }));
      return id;
    },
  },
  team: {
    '/ketto-ai/setups/:setup': ({ organizationId, membershipId: madeById }) => {
      const id = randomUUID();
      const setup = { id, organizationId, madeById, createdAt: now(), asked: '{"leftOut":{}}', work: 'idle' };
      write(() => insert('qimoSetups', setup));
      return id;
    },
    '/ketto-ai/habits/:habit': ({ organizationId }) => {
      const id = randomUUID();
      // Built from the new id, so that two habits of one organization never share a sender.
      const sender = `${id}@mail.example`;
      write(() =>
        insert('habits', { id, organizationId, sender, actions: '{}', text: 'Again?', seenAt: now() }),
      );
      return id;
    },
    '/ketto-ai/checkins/:checkin': makeCheckin,
    '/ketto-ai/checkins/:checkin/moves/:move': (_, { checkin: checkinId = '' }) => {
      const id = randomUUID();
      write(() => insert('checkinMoves', { id, checkinId, place: 0, kind: 'task', text: 'Tidy up' }));
      return id;
    },
  },
};

function makeCheckin({ organizationId }: { organizationId: string }): string {
  const id = randomUUID();
  // The week is fixed, a Monday, so two check-ins made for one organization have the same week.
  const when = { week: '2027-01-04', createdAt: now() };
  write(() => insert('checkins', { id, organizationId, status: 'ready', trigger: 'asked', ...when }));
  return id;
}
