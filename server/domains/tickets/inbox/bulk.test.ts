/*
 * Drives the bulk route over HTTP as members of a test organization, then reads the ticket lists
 * to see what really changed. The tests cover partial success with reasons, undo through
 * `putBack`, repeated requests through `clientKey`, and protection of newer changes through
 * `versions`. Each test makes its own organization, so ticket numbers and list lengths depend on
 * nothing but its own tickets.
 */
import { randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import { fromNow, now } from '#server/core/clock.ts';
import { openTestServer } from '#server/core/testing.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import type { TicketBulkResult, TicketListItem } from '#shared/records/tickets.ts';
import { makeTicket } from '../public/testing.ts';

const server = openTestServer();

test('many tickets change in one step; those that cannot stay as they were, each with its reason', async () => {
  const organizationId = server.organization();
  const ann = server.join(organizationId, 'Ann');
  const ben = server.join(organizationId, 'Ben');
  const change = async (body: object) =>
    (await ann.ask<TicketBulkResult>('POST', '/tickets/bulk', body)).body;
  // Only Ann is in Office, which later keeps Ben from being given this ticket.
  const anns = makeTicket(organizationId, {
    mailboxId: makeMailbox(organizationId, [ann], { name: 'Office' }),
  });
  const bens = makeTicket(organizationId, { mailboxId: makeMailbox(organizationId, [ben]) });
  // The order matters below: the finished ticket is the fourth one made, hence number 4 in the
  // first answer.
  const ids = [makeTicket(organizationId), anns, makeTicket(organizationId, { status: 'done' })];

  const gone = randomUUID();
  const notHere = 'This ticket is not here any more.';
  // A ticket in a mailbox Ann is not in gets the same answer as an id that never existed, number 0
  // included, so the reply does not reveal that it exists.
  expect(await change({ ids: [...ids, bens, gone], action: 'done' })).toEqual({
    changed: 2,
    skipped: [
      { id: ids[2], number: 4, reason: 'It was so already.' },
      { id: bens, number: 0, reason: notHere },
      { id: gone, number: 0, reason: notHere },
    ],
    at: expect.any(String) as string,
  });
  const toBen = { ids, action: 'assign', assigneeMembershipId: ben.membershipId };
  expect(await change(toBen)).toMatchObject({
    changed: 2,
    skipped: [{ id: anns, reason: 'Only the people chosen for Office can be given its tickets.' }],
  });
  // All three are done by now, and none of them is snoozed.
  expect(await change({ ids, action: 'snooze', until: fromNow(60_000) })).toMatchObject({ changed: 0 });
  // The first ticket gets a version from a minute ago, older than its last change, so it is
  // skipped; the other two carry the present time and pass.
  const versions = Object.fromEntries(ids.map((id, place) => [id, place === 0 ? fromNow(-60_000) : now()]));
  expect(await change({ ids, action: 'needs_reply', versions })).toMatchObject({
    changed: 2,
    skipped: [{ id: ids[0], reason: 'Somebody has changed it since.' }],
  });
  // The first ticket is still done and so not in the list. Ann's has no assignee because giving it
  // to Ben was refused.
  const { body } = await ann.ask<{ data: TicketListItem[] }>('GET', '/tickets');
  expect(body.data.map(({ id, assignee }) => [id, assignee?.name])).toEqual([
    [ids[2], 'Ben'],
    [anns, undefined],
  ]);
  // A role that may not change tickets fails as a whole request, not as a list of skipped tickets.
  expect(
    (await server.join(organizationId, 'Rea', 'read_only').ask('POST', '/tickets/bulk', toBen)).status,
  ).toBe(403);
});

test('undo of “done” puts tickets back where they were, and leaves what changed since', async () => {
  const organizationId = server.organization();
  const ann = server.join(organizationId, 'Ann');
  const ben = server.join(organizationId, 'Ben');
  const change = async (body: object) =>
    (await ann.ask<TicketBulkResult>('POST', '/tickets/bulk', body)).body;
  const onBen = { kind: 'member', membershipId: ben.membershipId };
  const automatic = makeTicket(organizationId, { automatic: true });
  const snoozed = makeTicket(organizationId, { snoozedUntil: fromNow(60_000) });
  const waiting = makeTicket(organizationId, {
    status: 'waiting',
    waitingOn: 'member',
    waitingOnId: ben.membershipId,
  });
  const reopened = makeTicket(organizationId);
  await change({ ids: [automatic, snoozed, waiting, reopened], action: 'done' });
  // This comes after Ann's change, so her undo must leave this ticket as spam.
  await ben.ask('PATCH', `/tickets/${reopened}`, { status: 'spam' });
  const putBack = { [automatic]: null, [snoozed]: null, [reopened]: null };
  expect(await change({ ids: [automatic, snoozed, reopened], action: 'needs_reply', putBack })).toMatchObject(
    { changed: 2, skipped: [{ id: reopened }] },
  );
  // Goes back in a request of its own because its action differs, and `putBack` names whom it
  // waited for.
  await change({ ids: [waiting], action: 'waiting', putBack: { [waiting]: onBen } });
  const view = async (name: string) =>
    (await ann.ask<{ data: TicketListItem[] }>('GET', `/tickets?view=${name}`)).body.data;
  // Both went back under the action `needs_reply`, yet they show up in their former views: the
  // automatic mark and the snooze were restored too.
  expect(await view('automatic')).toMatchObject([{ id: automatic }]);
  expect(await view('snoozed')).toMatchObject([{ id: snoozed }]);
  expect(await view('waiting')).toMatchObject([{ id: waiting, waitingOn: { person: { name: 'Ben' } } }]);
});

test('a change counts once however often it comes, and one that was given up never', async () => {
  const ann = server.join(server.organization(), 'Ann');
  const change = async (body: object) =>
    (await ann.ask<TicketBulkResult>('POST', '/tickets/bulk', body)).body;
  const [first, second] = [makeTicket(ann.organizationId), makeTicket(ann.organizationId)];
  const done = { ids: [first], action: 'done', clientKey: randomUUID() };
  const answer = await change(done);
  // Moves the ticket away from done, so that a second run of the first request would show.
  await change({ ids: [first], action: 'needs_reply' });
  // The repeat and the `settle` request both return the first answer unchanged, and the ticket
  // stays open.
  expect([await change(done), await change({ ...done, settle: true })]).toEqual([answer, answer]);
  // Its page stopped waiting for the answer, and then it comes after all.
  const late = { ids: [second], action: 'delete', clientKey: randomUUID() };
  // With a key that has not run yet, `settle` changes nothing and uses the key up. The late delete
  // then has no effect, so both tickets are still listed.
  expect(await change({ ...late, settle: true })).toMatchObject({ changed: 0, skipped: [{ id: second }] });
  await change(late);
  const { body } = await ann.ask<{ data: TicketListItem[] }>('GET', '/tickets');
  expect(body.data).toHaveLength(2);
});

test('with the version that its person saw, any status is taken back whole', async () => {
  const ann = server.join(server.organization(), 'Ann');
  const change = async (body: object) =>
    (await ann.ask<TicketBulkResult>('POST', '/tickets/bulk', body)).body;
  const id = makeTicket(ann.organizationId, { automatic: true });
  const { at } = await change({ ids: [id], action: 'needs_reply' });
  // The undo asks for the status the ticket already has, and differs only in bringing back the
  // automatic mark.
  const undo = { ids: [id], action: 'needs_reply', putBack: { [id]: null }, automatic: true };
  expect(await change(undo)).toMatchObject({ changed: 0 });
  // Without a version the same request changes nothing; with the `at` of the change being undone
  // it goes through.
  expect(await change({ ...undo, versions: { [id]: at } })).toMatchObject({ changed: 1 });
  const { body } = await ann.ask<{ data: TicketListItem[] }>('GET', '/tickets?view=automatic');
  expect(body.data).toHaveLength(1);
});
