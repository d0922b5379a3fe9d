/*
 * Inserts, for routes that take an id in their path, a row owned by the given person, and returns
 * its id so that the route has something to find.
 */
import { randomUUID } from 'node:crypto';
import { now } from '#server/core/clock.ts';
import { insert, write } from '#server/core/database.ts';
import type { Examples } from '#server/core/testing.ts';

export const examples: Examples = {
  own: {
    '/notifications/:notification': ({ organizationId, membershipId }) => {
      const id = randomUUID();
      // With neither a message nor a ticket, the row passes currentNews on its membership alone.
      write(() =>
        insert('notifications', { id, membershipId, organizationId, kind: 'suggestion', at: now() }),
      );
      return id;
    },
    '/push/devices/:device': ({ userId }) => {
      const id = randomUUID();
      write(() =>
        insert('pushDevices', { id, userId, platform: 'web', token: `https://${id}`, createdAt: now() }),
      );
      return id;
    },
  },
};
