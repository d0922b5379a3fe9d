import { randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import { fromNow, now } from '#server/core/clock.ts';
import { insert, type Value, write } from '#server/core/database.ts';
import { openTestServer } from '#server/core/testing.ts';
import type { InboxWhose, TicketCounts } from '#shared/records/tickets.ts';

const server = openTestServer();
let number = 0;

function makeTicket(organizationId: string, columns: Record<string, Value> = {}): void {
  number += 1;
  const ticket = { id: randomUUID(), organizationId, number, subject: 'Hello', createdAt: now() };
  write(() => insert('tickets', { ...ticket, ...columns }));
}

test('each ticket is counted where the inbox shows it', async () => {
  const organizationId = server.organization();
  const ann = server.join(organizationId, 'Ann');
  const ben = server.join(organizationId, 'Ben');
  makeTicket(organizationId, { assigneeId: ann.membershipId });
  makeTicket(organizationId, { assigneeId: ben.membershipId, draftBy: 'ketto_ai' });
  makeTicket(organizationId);
  makeTicket(organizationId, { snoozedUntil: fromNow(60_000) });
  makeTicket(organizationId, { snoozedUntil: fromNow(-60_000), status: 'waiting' });
  makeTicket(organizationId, { automatic: true });
  makeTicket(organizationId, { automatic: true, status: 'spam' });
  makeTicket(organizationId, { deletedAt: now() });
  makeTicket(server.organization());

  const counts = async () => (await ann.ask<TicketCounts>('GET', '/tickets/counts')).body;
  const none = { mine: 1, unassigned: 1, needs_reply: 3, chosen: null, drafts: 1 };
  expect(await counts()).toEqual({ ...none, waiting: 1, automatic: 1, spam: 1, snoozed: 1, deleted: 1 });

  const choose = (choice: object) => ann.ask<InboxWhose>('PUT', '/inbox-whose', choice);
  const people = [ben.membershipId];
  const { body } = await choose({ whose: 'people', people, unassigned: true });
  expect(body).toEqual({
    whose: 'people',
    people: [{ membershipId: ben.membershipId, name: 'Ben' }],
    unassigned: true,
  });
  expect((await counts()).chosen).toBe(2);
  await choose({ whose: 'people', people });
  expect((await counts()).chosen).toBe(1);
  await choose({ whose: 'all' });
  expect((await counts()).chosen).toBe(3);
});

test('the inbox shows tickets of one’s own team only', async () => {
  const ann = server.join(server.organization(), 'Ann');
  const stranger = server.join(server.organization(), 'Stranger');
  const choice = { whose: 'people', people: [stranger.membershipId] };
  expect((await ann.ask('PUT', '/inbox-whose', choice)).status).toBe(422);
});
