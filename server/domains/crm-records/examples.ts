/*
 * Stores an email with an empty JSON object as its content, and returns the id for the `:email`
 * path.
 */
import { randomUUID } from 'node:crypto';
import { insert, write } from '#server/core/database.ts';
import type { Examples } from '#server/core/testing.ts';

export const examples: Examples = {
  team: {
    '/crm/outbox/:email': ({ organizationId }) => {
      const id = randomUUID();
      write(() => insert('crmEmails', { id, organizationId, email: '{}' }));
      return id;
    },
  },
};
