/*
 * Sends requests to a test server to check snoozing, reminders, guests and internal tickets from
 * the outside. The tests share one server, and each makes an organization of its own to keep its
 * people and tickets apart. Those that wait for a time start the jobs and then move the clock past
 * it, so no real minute goes by. Those that expect live news begin to listen before they cause it.
 */
import { expect, test } from 'vitest';
import { fromNow, moveClock, now } from '#server/core/clock.ts';
import { insert, write } from '#server/core/database.ts';
import { jobs } from '#server/core/jobs.ts';
import { openTestServer } from '#server/core/testing.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import type { Conversation, MessagePage } from '#shared/records/chat.ts';
import type { Ticket } from '#shared/records/tickets.ts';
import { makeTicket } from '../public/testing.ts';

const server = openTestServer();

test('a ticket is snoozed until a time to come, and brought back', async () => {
  const ann = server.join(server.organization(), 'Ann');
  const id = makeTicket(ann.organizationId);
  const snooze = (until: string | null) => ann.ask<Ticket>('PUT', `/tickets/${id}/snooze`, { until });
  const until = fromNow(60_000);
  // The second request repeats the first. `snoozeTicket` finds the same time stored and returns
  // early, so there is still one event and not two.
  for (const answer of [await snooze(until), await snooze(until)]) {
    expect(answer.body.snoozedUntil).toBe(until);
    expect(answer.body.events.filter(({ kind }) => kind === 'snooze')).toHaveLength(1);
  }
  // Just past is already too late: `needFuture` refuses it.
  expect((await snooze(fromNow(-1))).status).toBe(422);
  expect((await snooze(null)).body).toMatchObject({ snoozedUntil: null, status: 'needs_reply' });
  await ann.ask('PATCH', `/tickets/${id}`, { status: 'done' });
  // `until` still lies ahead, so this refusal comes from `needSnoozable`, because the ticket is
  // done.
  expect((await snooze(until)).status).toBe(422);
});

test('a reminder is its owner’s alone, tells them when it is due, and stays until they remove it', async () => {
  // Without running jobs the reminder would fall due and nobody would be told.
  const stop = jobs.start?.();
  const organizationId = server.organization();
  const [ann, ben] = [server.join(organizationId, 'Ann'), server.join(organizationId, 'Ben')];
  const id = makeTicket(organizationId, { subject: 'No hot water' });
  const at = fromNow(60_000);
  const remind = () => ann.ask<Ticket>('POST', `/tickets/${id}/reminders`, { at });
  await remind();
  // Set twice for one time, it is there once: the match fails if the list is longer than one.
  const { reminders } = (await remind()).body;
  expect(reminders).toMatchObject([{ at }]);
  expect((await ben.ask<Ticket>('GET', `/tickets/${id}`)).body.reminders).toEqual([]);
  const path = `/tickets/${id}/reminders/${reminders[0]?.id}`;
  // Not found rather than forbidden: `ownReminder` looks only among the asker's own, so Ben does
  // not learn that there is one.
  expect((await ben.ask('DELETE', path)).status).toBe(404);

  const next = await ann.listen();
  // One second past the reminder, which was set for 60 seconds ahead.
  moveClock(61_000);
  expect(await next()).toMatchObject({ type: 'notification' });
  const news = (person: typeof ann) => person.ask('GET', '/notifications');
  expect((await news(ann)).body).toMatchObject({ data: [{ kind: 'reminder', ticket: { id } }] });
  expect((await news(ben)).body).toEqual({ data: [] });
  // Takes back the whole shift, so that what follows runs at the usual time.
  moveClock(-61_000);
  // The job tells but deletes nothing, so the reminder is still there to be removed after it was
  // due.
  expect((await ann.ask<Ticket>('DELETE', path)).body.reminders).toEqual([]);
  stop?.();
});

test('whoever was let in to a ticket leaves it or is taken out, and their open page hears of it', async () => {
  const organizationId = server.organization();
  const [ann, rea] = [server.join(organizationId, 'Ann'), server.join(organizationId, 'Rea', 'read_only')];
  const gil = server.join(organizationId, 'Gil', 'read_only');
  // The mailbox is made for Ann alone. Rea and Gil see the ticket only through their rows in
  // `ticketGuests`, which is why losing one ends in 404 below.
  const ticketId = makeTicket(organizationId, { mailboxId: makeMailbox(organizationId, [ann]) });
  for (const { membershipId } of [rea, gil]) {
    write(() => insert('ticketGuests', { ticketId, membershipId, organizationId, at: now() }));
  }
  const path = `/tickets/${ticketId}/guests`;
  // Rea may only read. She cannot take Gil out, but on the next line she may leave by herself.
  expect((await rea.ask('DELETE', `${path}/${gil.membershipId}`)).status).toBe(403);
  expect((await rea.ask('DELETE', `${path}/${rea.membershipId}`)).status).toBe(204);
  const next = await gil.listen();
  expect((await ann.ask('DELETE', `${path}/${gil.membershipId}`)).status).toBe(204);
  // By now Gil is no guest any more; this reaches him because the route also emits to his
  // membership directly.
  expect(await next()).toMatchObject({ type: 'ticket', ticketId });
  expect((await gil.ask('GET', `/tickets/${ticketId}`)).status).toBe(404);
});

test('an internal ticket is made once, and its discussion begins with what its maker wrote', async () => {
  const organizationId = server.organization();
  const [olga, ann] = [server.join(organizationId, 'Olga', 'owner'), server.join(organizationId, 'Ann')];
  const body = {
    subject: 'Invoice PDF',
    details: 'It shows the wrong date.',
    assigneeMembershipId: olga.membershipId,
    clientKey: 'k'.repeat(32),
  };
  // `more` comes last, so it replaces single fields of the body while the rest stays the same.
  const make = (person: typeof ann, more = {}) =>
    person.ask<{ ticket: Ticket }>('POST', '/tickets', { ...body, ...more });
  const { ticket } = (await make(ann)).body;
  expect(ticket).toMatchObject({ internal: true, assignee: { name: 'Olga' }, priority: 'normal' });
  // Same maker and same `clientKey`, so `madeBefore` finds the first ticket and no second one is
  // made.
  expect((await make(ann)).body.ticket.id).toBe(ticket.id);
  const discussion = await olga.ask<Conversation>('GET', `/tickets/${ticket.id}/discussion`);
  const messages = await olga.ask<MessagePage>('GET', `/chat/conversations/${discussion.body.id}/messages`);
  expect(messages.body.messages).toMatchObject([{ text: body.details, author: { name: 'Ann' } }]);

  // No answer came, so the maker put it in other words; a colleague was at the first one already.
  const isDeleted = async (id: string) =>
    (await ann.ask<Ticket>('GET', `/tickets/${id}`)).body.deleted !== null;
  const second = (await make(ann, { subject: 'PDF', clientKey: 'second-key' })).body.ticket;
  // Leaves an event by somebody other than the maker, and that keeps this ticket from being taken
  // back.
  await olga.ask('PATCH', `/tickets/${ticket.id}`, { priority: 'high' });
  const insteadOf = [body.clientKey, 'second-key'];
  await make(ann, { subject: 'Invoice', clientKey: 'third-key', insteadOf });
  // Both keys were named in `insteadOf`, yet only the second ticket goes: Olga has touched the
  // first.
  expect([await isDeleted(ticket.id), await isDeleted(second.id)]).toEqual([false, true]);

  await olga.ask('PATCH', '/varno-settings', { internalTickets: 'chosen' });
  expect((await make(ann, { clientKey: 'other-key' })).status).toBe(403);
  // Olga sends the key that Ann used, but `madeBy` joins it to the membership, so Ann's ticket is
  // not found. A new one is tried and refused, as a guest cannot be its assignee.
  expect(
    (await make(olga, { assigneeMembershipId: server.join(organizationId, 'Gus', 'guest').membershipId }))
      .status,
  ).toBe(422);
});

test('what was put off while it waited needs a reply when its time has come', async () => {
  const stop = jobs.start?.();
  const ann = server.join(server.organization(), 'Ann');
  const id = makeTicket(ann.organizationId, { status: 'waiting', waitingOn: 'customer' });
  await ann.ask('PUT', `/tickets/${id}/snooze`, { until: fromNow(60_000) });
  moveClock(61_000);
  const look = async () => (await ann.ask<Ticket>('GET', `/tickets/${id}`)).body;
  // The job runs in its own time after the clock has moved, so the ticket is asked for again until
  // it has changed.
  await expect.poll(look).toMatchObject({ snoozedUntil: null, status: 'needs_reply', waitingOn: null });
  stop?.();
});
