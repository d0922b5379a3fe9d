/*
 * Checks that an option's text names people and mailboxes only to readers of the organization they
 * belong to. Two members of different organizations read the same match, whose assignee and
 * mailbox are the first one's.
 */
import { expect, test } from 'vitest';
import { run, sql, write } from '#server/core/database.ts';
import { openTestServer } from '#server/core/testing.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import { optionText, tellerFor } from './in-words.ts';

const server = openTestServer();

test('what an ask is about is named by the organization’s own names, and by no other’s', async () => {
  const ann = server.join(server.organization(), 'Ann Lee');
  const ben = server.join(server.organization(), 'Ben Ross');
  const mailboxId = makeMailbox(ann.organizationId);
  write(() => run(sql`update mailboxes set name = 'Office' where id = ${mailboxId}`));
  const match = {
    words: null,
    view: 'all' as const,
    assignee: ann.membershipId,
    mailboxId,
    categoryId: null,
    priority: null,
    olderThanDays: null,
    newerThanDays: null,
    ticketIds: [],
  };
  const textFor = async (member: typeof ann) =>
    optionText(await tellerFor(member, 'UTC'), { steps: [], match }, false);
  expect(await textFor(ann)).toBe('Tickets · With Ann Lee · Office');
  // The foreign ids find no row, so their parts are left out instead of showing up as bare ids.
  expect(await textFor(ben)).toBe('Tickets');
});
