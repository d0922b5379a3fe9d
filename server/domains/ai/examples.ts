import { randomUUID } from 'node:crypto';
import { now } from '#server/core/clock.ts';
import { insert, write } from '#server/core/database.ts';
import type { Examples } from '#server/core/testing.ts';

export const examples: Examples = {
  team: {
    '/ketto-ai/habits/:habit': ({ organizationId }) => {
      const id = randomUUID();
      const sender = `${id}@mail.example`;
      write(() =>
        insert('habits', { id, organizationId, sender, actions: '{}', text: 'Again?', seenAt: now() }),
      );
      return id;
    },
  },
};
