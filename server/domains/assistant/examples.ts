/*
 * Gives tests a record for each route here that names one in its path, and answers that record's
 * id. What a person owns is inserted directly with their organization and membership. A client
 * memory gets no row, just an id, once their organization has a CRM link.
 */
import { randomUUID } from 'node:crypto';
import { now } from '#server/core/clock.ts';
import { insert, insertUnchecked, write } from '#server/core/database.ts';
import type { Examples, TestPerson } from '#server/core/testing.ts';
import { linkOf } from '#server/domains/crm/public/link.ts';

/**
 * The columns are put together once, when this module loads, so records of one kind share their
 * times; only the id is new on each call.
 */
const made = (table: string, columns: object) => {
  return ({ organizationId, membershipId }: TestPerson): string => {
    const id = randomUUID();
    write(() => insertUnchecked(table, { id, organizationId, membershipId, ...columns }));
    return id;
  };
};

export const examples: Examples = {
  own: {
    '/sibbo/agent/chats/:chat': made('sibboChats', { lastAt: now() }),
    '/sibbo/agent/memories/:memory': made('sibboMemories', { kind: 'fact', text: 'Likes tea.', at: now() }),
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
  team: {
    // The CRM has it, and says who may.
    '/sibbo/agent/client-memories/:memory': ({ organizationId }) => {
      const there = { crmOrganizationId: 'there', organizationName: 'There', connectedAt: now() };
      const link = { id: randomUUID(), url: 'http://127.0.0.1:9', sealedKey: '', keyHash: randomUUID() };
      // One link serves the whole organization, so a second example for it inserts none.
      if (!linkOf(organizationId)) write(() => insert('crmLinks', { organizationId, ...link, ...there }));
      return randomUUID();
    },
  },
};
