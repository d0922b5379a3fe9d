/*
 * Builds one sample record for each chat route that takes an id. Each function is given a person,
 * stores what the path points to and returns the value for the path's parameter. Entries under
 * `own` tie the record to that person, while the one under `team` makes a colleague in the same
 * organization.
 */
import { randomUUID } from 'node:crypto';
import { now } from '#server/core/clock.ts';
import { insert, write } from '#server/core/database.ts';
import { type Examples, makePerson } from '#server/core/testing.ts';
import { addMessage } from './public/add-message.ts';
import { makeConversation } from './public/testing.ts';

export const examples: Examples = {
  own: {
    '/chat/conversations/:conversation': (person) => makeConversation([person], { private: true }),
    '/chat/messages/:message': (person) =>
      write(() =>
        addMessage(makeConversation([person], { private: true }), {
          authorId: person.membershipId,
          text: 'Tea?',
        }),
      ),
    '/chat/scheduled/:scheduled': (person) => {
      const { organizationId, membershipId: authorId } = person;
      const id = randomUUID();
      const conversationId = makeConversation([person], { private: true });
      const message = { text: 'Tea?', mentions: [], fileIds: [] };
      // The message is stored as JSON text in a single column. `sendAt` is the current moment, so
      // the row is due as soon as it exists.
      const columns = { message: JSON.stringify(message), sendAt: now(), createdAt: now() };
      write(() => insert('scheduledMessages', { id, organizationId, conversationId, authorId, ...columns }));
      return id;
    },
    '/chat/groups/:group': ({ organizationId, membershipId }) => {
      const id = randomUUID();
      write(() =>
        insert('channelGroups', { id, organizationId, membershipId, name: 'Clients', position: 1 }),
      );
      return id;
    },
  },
  team: {
    '/chat/speed-dial/:person': ({ organizationId }) => makePerson(organizationId, 'Cleo').membershipId,
  },
};
