/*
 * Makes the example for the route of a call: one that the person has just started in a new private
 * conversation, ringing nobody, in one write.
 */
import { write } from '#server/core/database.ts';
import type { Examples } from '#server/core/testing.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { startCall } from './life.ts';

export const examples: Examples = {
  own: {
    '/calls/:call': (person) =>
      write(() => {
        const { membershipId, organizationId } = person;
        return startCall({ membershipId, organizationId }, makeConversation([person], { private: true }), []);
      }),
  },
};
