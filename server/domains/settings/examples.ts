/*
 * Makes a saved reply, a category or a rule on demand, under the path that names it. Each maker
 * writes one record into the given member's organization and returns its id.
 */
import { randomUUID } from 'node:crypto';
import { insert, write } from '#server/core/database.ts';
import type { Examples } from '#server/core/testing.ts';
import { addCategory } from './public/categories.ts';
import { addSortingRule } from './public/sorting-rules.ts';

/**
 * Without a `membershipId` the reply is the team's, with one it is that person's alone.
 */
function makeReply(organizationId: string, membershipId: string | null): string {
  const id = randomUUID();
  write(() =>
    insert('savedReplies', { id, organizationId, membershipId, name: 'Hours', text: 'Nine to five.' }),
  );
  return id;
}

export const examples: Examples = {
  own: {
    '/my-replies/:reply': ({ organizationId, membershipId }) => makeReply(organizationId, membershipId),
  },
  team: {
    '/saved-replies/:reply': ({ organizationId }) => makeReply(organizationId, null),
    '/categories/:category': ({ organizationId }) =>
      write(() => addCategory(organizationId, { name: randomUUID(), color: 'red' })),
    '/rules/:rule': ({ organizationId }) => {
      // The empty list is read-only through `as const`, hence the fresh one below.
      const rule = {
        name: 'Boilers',
        runsOn: 'new_ticket',
        keepChecking: false,
        conditions: [],
        actions: {},
      } as const;
      return write(() => addSortingRule(organizationId, { ...rule, conditions: [] }, 'person'));
    },
  },
};
