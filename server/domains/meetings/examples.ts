/*
 * Makes, for each path parameter, a record of the given person and answers its id: a meeting, or a
 * promise that gets a new meeting of its own to belong to.
 */
import { randomUUID } from 'node:crypto';
import { insert, write } from '#server/core/database.ts';
import type { Examples } from '#server/core/testing.ts';
import { makeMeeting } from './public/testing.ts';

export const examples: Examples = {
  own: {
    '/sibbo/meetings/:meeting': (person) => makeMeeting(person),
    '/sibbo/promises/:promise': (person) => {
      const id = randomUUID();
      const { organizationId, membershipId: personId } = person;
      const meetingId = makeMeeting(person);
      write(() => insert('meetingPromises', { id, organizationId, meetingId, personId, text: 'Call Ann' }));
      return id;
    },
  },
};
