/*
 * Supplies an example for routes with a key in their path: it stores a read key for the given
 * member and returns the id to fill in.
 */
import { randomUUID } from 'node:crypto';
import { now } from '#server/core/clock.ts';
import { insert, write } from '#server/core/database.ts';
import type { Examples } from '#server/core/testing.ts';

export const examples: Examples = {
  team: {
    '/api-keys/:key': ({ organizationId, membershipId }) => {
      const id = randomUUID();
      const key = { name: 'Report', access: 'read', secretHash: id, hint: 'abcd', createdAt: now() };
      write(() => insert('apiKeys', { id, organizationId, membershipId, ...key }));
      return id;
    },
  },
};
