/*
 * Stores a bug report for the given member and returns its id, to fill in the :report part of a
 * route's path.
 */
import { randomUUID } from 'node:crypto';
import { now } from '#server/core/clock.ts';
import { insert, write } from '#server/core/database.ts';
import type { Examples } from '#server/core/testing.ts';

export const examples: Examples = {
  own: {
    '/bug-reports/:report': ({ organizationId, membershipId }) => {
      const id = randomUUID();
      const about = { text: 'It stopped', screen: '/app/inbox', platform: 'web', version: '', device: '' };
      // The new id doubles as clientKey, so repeated calls never clash for one member. Without
      // withScreenshot, ownReport would not find the report.
      const columns = { ...about, clientKey: id, withScreenshot: true, createdAt: now() };
      write(() => insert('bugReports', { id, organizationId, membershipId, ...columns }));
      return id;
    },
  },
};
