/*
 * Gives tests a real invitation for routes that have one in their path. The row is written
 * straight into the table, without channels or an email, and its id fills the placeholder.
 */
import { randomUUID } from 'node:crypto';
import { now } from '#server/core/clock.ts';
import { insert, write } from '#server/core/database.ts';
import type { Examples, TestPerson } from '#server/core/testing.ts';

function makeInvitation({ organizationId }: TestPerson): string {
  const id = randomUUID();
  // The column must be unique, so the fresh id stands in for a hash.
  const invitation = { email: 'gus@mail.example', history: 'all', tokenHash: id };
  write(() =>
    insert('guestInvitations', { id, organizationId, ...invitation, expiresAt: now(), createdAt: now() }),
  );
  return id;
}

export const examples: Examples = {
  team: {
    '/guests/invitations/:invitation': makeInvitation,
    '/organization/invitations/:invitation': makeInvitation,
  },
};
