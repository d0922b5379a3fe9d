/*
 * Inserts an export for the given member and answers its id, to stand in the path in place of
 * `:export`.
 */
import { randomUUID } from 'node:crypto';
import { now } from '#server/core/clock.ts';
import { insert, write } from '#server/core/database.ts';
import type { Examples } from '#server/core/testing.ts';

export const examples: Examples = {
  own: {
    '/exports/:export': ({ organizationId, membershipId }) => {
      const id = randomUUID();
      write(() => insert('exports', { id, organizationId, membershipId, createdAt: now() }));
      return id;
    },
  },
};
