/*
 * Changes tickets through the routes and checks the answered ticket, its history, and who may do
 * what to whom. The tests share one server but make their own organizations, so their tickets and
 * people do not mix. What happens without a request, such as a snooze, a customer's message or the
 * passing of days, is brought about by direct calls and by moving the clock. Where background jobs
 * do the work, the result is polled for.
 */
import { expect, test } from 'vitest';
import { fromNow } from '#server/core/clock.ts';
import { all, sql, write } from '#server/core/database.ts';
import { jobs } from '#server/core/jobs.ts';
import { openTestServer, passTime } from '#server/core/testing.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import { addCategory } from '#server/domains/settings/public/categories.ts';
import type { Ticket, TicketListItem } from '#shared/records/tickets.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { customerWrote } from '../messages/customer-wrote.ts';
import { makeTicket } from '../public/testing.ts';
import { snoozeTicket } from './snooze.ts';

const server = openTestServer();

/** The latest lines of its history, without what differs in every run. */
const history = ({ events }: Ticket, count: number) =>
  events.slice(-count).map(({ kind, detail, actor }) => [actor?.name, kind, detail]);

test('a change answers the ticket, with a line in its history for what really changed', async () => {
  const organizationId = server.organization();
  const [ann, ben] = [server.join(organizationId, 'Ann'), server.join(organizationId, 'Ben')];
  const categoryId = write(() => addCategory(organizationId, { name: 'Boilers', color: 'red' }));
  const id = makeTicket(organizationId);
  const change = async (body: object) => (await ann.ask<Ticket>('PATCH', `/tickets/${id}`, body)).body;

  await change({ status: 'waiting' });
  // No status is sent, so it stays `waiting`. Whom it waits on is new, though, and that alone is
  // enough for a second status line.
  await change({ waitingOn: { kind: 'member', membershipId: ben.membershipId } });
  await change({ assigneeMembershipId: ben.membershipId, priority: 'urgent' });
  // The same request again: both edits find the ticket so already and write nothing.
  await change({ assigneeMembershipId: ben.membershipId, priority: 'urgent' });
  await change({ categoryId });
  // Null clears a field, while a field left out stays, which is why the priority is still `urgent`
  // afterwards.
  const ticket = await change({ assigneeMembershipId: null, categoryId: null, subject: 'No water' });
  expect(ticket).toMatchObject({
    subject: 'No water',
    status: 'waiting',
    waitingOn: { kind: 'member', person: { name: 'Ben' } },
    assignee: null,
    priority: 'urgent',
    category: null,
  });
  // The six requests give 1, 1, 2, 0, 1 and 2 lines, seven in all. Within one request the lines
  // follow the order in which `change` applies the fields, and the new subject adds none.
  expect(history(ticket, 7)).toEqual([
    ['Ann', 'status', { to: 'waiting' }],
    ['Ann', 'status', { to: 'waiting', on: 'member', onName: 'Ben' }],
    ['Ann', 'assigned', { to: 'Ben' }],
    ['Ann', 'priority', { to: 'urgent' }],
    ['Ann', 'category', { to: 'Boilers' }],
    ['Ann', 'assigned', { from: 'Ben' }],
    ['Ann', 'category', { from: 'Boilers' }],
  ]);
  // A status set without saying whom it waits on clears the earlier answer, so Ben does not linger
  // on a finished ticket.
  expect((await change({ status: 'done' })).waitingOn).toBeNull();
});

test('“Needs reply” brings a ticket there from wherever it was put away', async () => {
  const organizationId = server.organization();
  const { ask } = server.join(organizationId, 'Ann');
  const id = makeTicket(organizationId, { automatic: true });
  // Two things now keep the ticket out of the list, being automatic and being snoozed. Undoing
  // just one of them would leave the count at 0.
  write(() => snoozeTicket(id, fromNow(60_000), {}));
  const needsReply = async () => (await ask<{ data: TicketListItem[] }>('GET', '/tickets')).body.data.length;
  expect(await needsReply()).toBe(0);
  await ask('PATCH', `/tickets/${id}`, { status: 'needs_reply' });
  expect(await needsReply()).toBe(1);
});

test('only those who work on tickets change the ones they see, and give them to people who may have them', async () => {
  const organizationId = server.organization();
  const ann = server.join(organizationId, 'Ann');
  const people = {
    reader: server.join(organizationId, 'Rea', 'read_only'),
    guest: server.join(organizationId, 'Gus', 'guest'),
    stranger: server.join(server.organization(), 'Sam', 'owner'),
    notChosen: server.join(organizationId, 'Ben', 'owner'),
  };
  const open = makeTicket(organizationId);
  // Ann alone is chosen for this mailbox. The other ticket has none, so the whole team may see it.
  const chosen = makeTicket(organizationId, { mailboxId: makeMailbox(organizationId, [ann]) });
  const requests = [
    ['PATCH', '', { status: 'done' }],
    ['DELETE', ''],
    ['POST', '/restore'],
  ] as const;
  // The three requests run at once, which works because all are refused: a deletion that went
  // through would change the ticket under the others.
  const statuses = ({ ask }: typeof ann, id: string) =>
    Promise.all(
      requests.map(async ([method, path, body]) => (await ask(method, `/tickets/${id}${path}`, body)).status),
    );
  // A role that may not work on tickets gets 403, even for a ticket open to the team.
  expect(await statuses(people.reader, open)).toEqual([403, 403, 403]);
  expect(await statuses(people.guest, open)).toEqual([403, 403, 403]);
  expect(await statuses(people.stranger, open)).toEqual([404, 404, 404]);
  // Being an owner does not help Ben: he is not chosen for the mailbox, and gets the same 404 as a
  // stranger.
  expect(await statuses(people.notChosen, chosen)).toEqual([404, 404, 404]);

  // Tries both ways to name a colleague, as assignee and as the one waited on, since each has its
  // own call to `needPossible`.
  const give = async (id: string, { membershipId }: typeof ann) => {
    const given = await ann.ask('PATCH', `/tickets/${id}`, { assigneeMembershipId: membershipId });
    const on = { waitingOn: { kind: 'member', membershipId } };
    return [given.status, (await ann.ask('PATCH', `/tickets/${id}`, on)).status];
  };
  expect(await give(open, people.notChosen)).toEqual([200, 200]);
  // `whyNotWith` looks for a member of the ticket's organization who is no guest, so Gus and Sam
  // both fail there. Ben fails below for another reason: the mailbox has chosen people, and he is
  // not among them.
  expect(await give(open, people.guest)).toEqual([422, 422]);
  expect(await give(open, people.stranger)).toEqual([422, 422]);
  expect(await give(chosen, people.notChosen)).toEqual([422, 422]);
  expect(await give(chosen, ann)).toEqual([200, 200]);
  const elsewhere = write(() =>
    addCategory(people.stranger.organizationId, { name: 'Theirs', color: 'red' }),
  );
  // The category exists, but `setCategory` looks for it within the ticket's organization only.
  expect((await ann.ask('PATCH', `/tickets/${open}`, { categoryId: elsewhere })).status).toBe(404);
});

test('a deleted ticket can be restored for 30 days; then it is gone with all that was written on it', async () => {
  const organizationId = server.organization();
  const { ask } = server.join(organizationId, 'Ann');
  // Each text has a word of its own, by which the search index can be checked at the end.
  const [gone, restored] = ['Radiator', 'Thermostat'].map((text) => makeTicket(organizationId, {}, { text }));
  const deleted = await Promise.all([gone, restored].map((id) => ask<Ticket>('DELETE', `/tickets/${id}`)));
  expect(deleted.map(({ body }) => body.deleted?.by?.name)).toEqual(['Ann', 'Ann']);
  // One day before the erasure is due, so restoring still works.
  passTime(29 * DAY_MS);
  const { body } = await ask<Ticket>('POST', `/tickets/${restored}/restore`);
  expect(body.deleted).toBeNull();
  expect(history(body, 2)).toEqual([
    ['Ann', 'deleted', {}],
    ['Ann', 'restored', {}],
  ]);

  const stop = jobs.start?.();
  // Day 31 in all, past the date of both erasures. The one for the restored ticket still comes
  // due, but finds no matching `deletedAt` and leaves the ticket alone.
  passTime(2 * DAY_MS);
  const answers = async () =>
    Promise.all([gone, restored].map(async (id) => (await ask('GET', `/tickets/${id}`)).status));
  await expect.poll(answers).toEqual([404, 200]);
  stop?.();
  const messages = sql`select 1 from ticketMessages where organizationId = ${organizationId}`;
  // Of the two messages, the restored ticket's is left.
  expect(all(messages)).toHaveLength(1);
  const found = (word: string) =>
    all(sql`select rowid from messageWords where messageWords match ${word}`).length;
  // The words must go from the search index too, or a search would still find the erased text.
  expect([found('radiator'), found('thermostat')]).toEqual([0, 1]);
});

test('what somebody cannot work with any more stands where their colleagues look, also when its customer writes later', async () => {
  const organizationId = server.organization();
  const join = (name: string, role?: 'owner') => server.join(organizationId, name, role);
  const [olga, ben, ann] = [join('Olga', 'owner'), join('Ben'), join('Ann')];
  const mailboxId = makeMailbox(organizationId, [olga, ben, ann]);
  const withBen = { assigneeId: ben.membershipId };
  const onBen = { status: 'waiting', waitingOn: 'member', waitingOnId: ben.membershipId } as const;
  const make = (ticket: object) => makeTicket(organizationId, ticket);
  // Four cases: finished with Ben, waiting on Ben, and the same two kinds of tie to him outside
  // the mailbox, where the change of access must not reach.
  const done = make({ mailboxId, status: 'done', ...withBen });
  const waits = make({ mailboxId, ...onBen });
  const [elsewhere, asked] = [make(withBen), make(onBen)];
  const standing = async () =>
    (
      await Promise.all(
        [done, waits, elsewhere, asked].map((id) => olga.ask<Ticket>('GET', `/tickets/${id}`)),
      )
    ).map(({ body }) => [body.status, body.assignee?.name]);
  const people = [olga, ann].map(({ membershipId }) => membershipId);
  const path = `/mailboxes/${mailboxId}/access`;
  expect((await olga.ask('PUT', path, { access: 'chosen', membershipIds: people })).status).toBe(204);
  const stop = jobs.start?.();
  // The finished ticket keeps Ben, as nobody has to act on it. The one waiting on him returns to
  // "Needs reply", and the two outside the mailbox stay as they were.
  await expect.poll(standing).toEqual([
    ['done', 'Ben'],
    ['needs_reply', undefined],
    ['needs_reply', 'Ben'],
    ['waiting', undefined],
  ]);
  stop?.();
  // Now the finished ticket opens again, and Ben, who no longer sees its mailbox, is taken off it.
  write(() => customerWrote(done, { kind: 'in', via: 'email', text: 'It drips again' }));
  expect((await standing())[0]).toEqual(['needs_reply', undefined]);

  // With `read_only` he cannot work on tickets at all, so he also loses the one outside the
  // mailbox.
  await olga.ask('PATCH', `/organization/members/${ben.membershipId}`, { role: 'read_only' });
  expect((await standing())[2]).toEqual(['needs_reply', undefined]);
  // Once he has left, nothing can wait on him, and the last ticket goes back to "Needs reply".
  await olga.ask('DELETE', `/organization/members/${ben.membershipId}`);
  expect((await standing())[3]).toEqual(['needs_reply', undefined]);
});
