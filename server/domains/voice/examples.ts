/*
 * Makes one voice word of a member for the `:word` route; its random id serves as text, so
 * examples never clash.
 */
import { randomUUID } from 'node:crypto';
import { insert, write } from '#server/core/database.ts';
import type { Examples } from '#server/core/testing.ts';

export const examples: Examples = {
  own: {
    '/voice/words/:word': ({ organizationId, membershipId }) => {
      const id = randomUUID();
      write(() => insert('voiceWords', { id, organizationId, membershipId, text: id }));
      return id;
    },
  },
};
