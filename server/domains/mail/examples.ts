/*
 * Makes a mailbox for each route parameter: under `own` with the person listed, under `team`
 * without.
 */
import type { Examples } from '#server/core/testing.ts';
import { makeMailbox } from './public/testing.ts';

export const examples: Examples = {
  own: { '/mailboxes/:mailbox': (person) => makeMailbox(person.organizationId, [person]) },
  team: { '/mailboxes/:managed': ({ organizationId }) => makeMailbox(organizationId) },
};
