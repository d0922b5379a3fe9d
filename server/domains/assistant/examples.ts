import { randomUUID } from 'node:crypto';
import { now } from '#server/core/clock.ts';
import { insert, write } from '#server/core/database.ts';
import type { Examples, TestPerson } from '#server/core/testing.ts';

const made = (table: string, columns: Record<string, string | number>) => {
  return ({ organizationId, membershipId }: TestPerson): string => {
    const id = randomUUID();
    write(() => insert(table, { id, organizationId, membershipId, ...columns }));
    return id;
  };
};

export const examples: Examples = {
  own: {
    '/sibbo/agent/chats/:chat': made('sibboChats', { lastAt: now() }),
    '/sibbo/agent/memories/:memory': made('sibboMemories', { kind: 'fact', text: 'Likes tea.', at: now() }),
    // The CRM has it, and says who may.
    '/sibbo/agent/client-memories/:memory': () => randomUUID(),
    '/sibbo/agent/actions/:action': made('sibboActions', {
      position: 0,
      kind: 'memory.save',
      payload: JSON.stringify({ about: { kind: 'me' }, memoryKind: 'fact', text: 'Likes tea.' }),
      card: JSON.stringify({ about: { kind: 'me' }, memoryKind: 'fact', text: 'Likes tea.' }),
      seen: 'null',
      since: now(),
      createdAt: now(),
    }),
  },
};
