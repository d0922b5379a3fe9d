/*
 * Sends changes to the settings through a test server and checks what comes back, both as status
 * and as the settings that pages read. Each test makes organizations of its own, so that nothing
 * stored by one reaches another. People from a second organization stand for ids that are real but
 * don't belong.
 */
import { expect, test } from 'vitest';
import { openTestServer } from '#server/core/testing.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import type { VavadoSettings } from '#shared/records/settings.ts';

const server = openTestServer();

test('a change keeps the other settings, and drops people who are not on the team', async () => {
  const organizationId = server.organization();
  const ann = server.join(organizationId, 'Ann', 'admin');
  const ben = server.join(organizationId, 'Ben');
  const stranger = server.join(server.organization(), 'Stranger');
  // A change answers with the settings as they are afterwards, which saves a second request.
  const change = async (settings: object) =>
    (await ann.ask<VavadoSettings>('PATCH', '/varno-settings', settings)).body;
  expect((await change({ replyHoldSeconds: 60 })).replyHoldChosen).toBe(true);
  // This change doesn't mention the 60 seconds, so they have to come from what was stored before.
  // The team is compared as a whole array: the stranger's presence would fail it.
  const changed = await change({ teamMembershipIds: [ben.membershipId, stranger.membershipId] });
  expect(changed).toMatchObject({ replyHoldSeconds: 60, team: [{ name: 'Ben' }] });
  expect((await ben.ask('PATCH', '/varno-settings', { lumra: false })).status).toBe(403);
});

test('what is wrong with a change is named', async () => {
  const ann = server.join(server.organization(), 'Ann', 'admin');
  // Equal times are the border case: an end at the very minute of the start is already refused.
  const hours = { days: [1], start: '09:00', end: '09:00' };
  const { status, body } = await ann.ask('PATCH', '/varno-settings', { hours });
  expect(status).toBe(422);
  expect(body).toMatchObject({
    error: { message: 'Work has to end after it starts.', details: [{ path: 'hours.end' }] },
  });
});

test('new teammates are announced where the whole team can read it', async () => {
  const organizationId = server.organization();
  const ann = server.join(organizationId, 'Ann', 'admin');
  const announceIn = async (announceTeamJoinsIn: string) =>
    (await ann.ask('PATCH', '/varno-settings', { announceTeamJoinsIn })).status;
  expect(await announceIn(makeConversation([ann], { name: 'news' }))).toBe(200);
  expect(await announceIn(makeConversation([ann], { name: 'secret', private: true }))).toBe(422);
  // Olga's channel is as public as the first and has the same name, so what gets it refused is the
  // organization that it belongs to.
  const elsewhere = server.join(server.organization(), 'Olga', 'owner');
  expect(await announceIn(makeConversation([elsewhere], { name: 'news' }))).toBe(422);
});

// Nobody is put on the list of chosen people, so the admin passes 'chosen' by role alone, and
// staff don't. The 'read_only' row shows that 'everyone' still leaves out those who can't work on
// tickets.
test.each([
  ['staff', 'everyone', true],
  ['read_only', 'everyone', false],
  ['staff', 'chosen', false],
  ['admin', 'chosen', true],
] as const)('%s may make internal tickets when that is for %s: %s', async (role, internalTickets, may) => {
  const organizationId = server.organization();
  await server.join(organizationId, 'Ann', 'owner').ask('PATCH', '/varno-settings', { internalTickets });
  const { body } = await server
    .join(organizationId, 'Ben', role)
    .ask<VavadoSettings>('GET', '/varno-settings');
  expect(body.internalTickets.canCreate).toBe(may);
});
