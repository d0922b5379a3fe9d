/*
 * Runs requests against a test server to pin down what the extra tokens of a phone may do, and
 * when they die. Each test starts from one person with two memberships, opens push or share
 * sessions from the first for the second, and then judges by status codes and by the organization
 * that /me reports. The last test leaves side sessions aside and follows an ordinary session's old
 * and new token through a switch of company.
 */
import { expect, test } from 'vitest';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import type { Me } from '#shared/records/me.ts';
import { openTestServer } from './testing.ts';

const server = openTestServer();
type Person = ReturnType<typeof server.join>;

/** Ann works in two companies, with a phone at the first. */
function annInTwo(): [here: Person, there: Person] {
  const here = server.join(server.organization('Bakery'), 'Ann');
  // Passing on the first membership's user id makes both entries the same person; without it the
  // second would not be Ann's, and openSideSession would refuse her.
  return [here, server.join(server.organization('Florist'), 'Ann', 'staff', here.userId)];
}

/**
 * The first person's own session asks, and of the second only the organization counts. The
 * returned `ask` carries the new token, so later calls run with the side session's rights instead
 * of the sign-in's.
 */
async function openSide({ ask }: Person, kind: 'push' | 'share', { organizationId }: Person) {
  const { body } = await ask<{ access_token: string }>('POST', `/me/${kind}-sessions`, { organizationId });
  return { token: body.access_token, ask: server.asking(body.access_token) };
}

test('a phone’s push session marks news as read and registers the phone, and opens nothing else', async () => {
  const [here, there] = annInTwo();
  const { ask } = await openSide(here, 'push', there);
  expect((await ask('POST', '/notifications/read', { ids: [crypto.randomUUID()] })).status).toBe(204);
  const device = { platform: 'android', token: crypto.randomUUID(), appVersion: '1.4.0 (41)' };
  expect((await ask('PUT', '/push/devices', device)).status).toBe(204);
  const asked = ['/me', '/people', '/tickets', '/events', '/chat/sidebar'].map(
    async (path) => (await ask('GET', path)).status,
  );
  // 403 and not 401: the token is known, but holderOfSideSession throws as soon as its kind is not
  // the one that the route names.
  expect(await Promise.all(asked)).toEqual([403, 403, 403, 403, 403]);
  // Nor another session, nor another organization.
  const { organizationId } = here;
  expect((await ask('POST', '/me/share-sessions', { organizationId })).status).toBe(403);
  expect((await ask('POST', '/me/active-organization', { organizationId })).status).toBe(403);
  // It is one phone, whichever organizations registered it.
  const devices = (await here.ask<{ data: unknown[] }>('GET', '/push/devices')).body.data;
  // An array given to toMatchObject must match in length too, so a second entry for the same phone
  // would fail here.
  expect(devices).toMatchObject([{ platform: 'android', thisSession: true }]);
});

test('a share session sends where its person is, and not where they are not', async () => {
  const [here, there] = annInTwo();
  const { ask } = await openSide(here, 'share', there);
  expect((await ask<Me>('GET', '/me')).body).toMatchObject({
    organization: { name: 'Florist' },
    membership: { id: there.membershipId },
  });
  // Both attempts share one text and client key, so only the conversation differs between the 200
  // and the 404.
  const message = { text: 'From my photos', clientKey: crypto.randomUUID() };
  const say = (place: string) => ask('POST', `/chat/conversations/${place}/messages`, message);
  expect((await say(makeConversation([there]))).status).toBe(200);
  expect((await say(makeConversation([here]))).status).toBe(404);
  expect((await ask('GET', '/tickets')).status).toBe(403);
  // Ann has no membership in this fresh organization, so openSideSession answers "not found"
  // before it writes a row.
  const stranger = { organizationId: server.organization() };
  expect((await here.ask('POST', '/me/share-sessions', stranger)).status).toBe(404);
});

test('they end with the sign-in that they came from, and with a newer one of their kind', async () => {
  const [here, there] = annInTwo();
  // The awaits run one after the other, which matters: both sessions share the key of sign-in,
  // organization and kind, so the second insert replaces the first one's token hash. Run at once,
  // either could win.
  const [first, second] = [await openSide(here, 'share', there), await openSide(here, 'share', there)];
  expect((await first.ask('GET', '/me')).status).toBe(401);
  expect((await second.ask('GET', '/me')).status).toBe(200);
  await here.ask('POST', '/session/logout');
  expect((await second.ask('GET', '/me')).status).toBe(401);
});

test('after a switch, what an app sent before still happens in the old company, and a lost answer signs nobody out', async () => {
  const [here, there] = annInTwo();
  const change = { organizationId: there.organizationId };
  const withOld = <Answer>(method: string, path: string, asked?: unknown) =>
    server.asking(here.token)<Answer>(method, path, asked);
  // Its answer is lost, so the app asks again with the token that it has.
  await withOld('POST', '/me/active-organization', change);
  // Asks with the old token a second time, as the first answer was thrown away. It has to be
  // accepted and yield a usable token again.
  const { body } = await withOld<{ access_token: string }>('POST', '/me/active-organization', change);
  const nameFor = async (ask: Person['ask']) => (await ask<Me>('GET', '/me')).body.organization?.name;
  expect(body.access_token).not.toBe(here.token);
  expect(await nameFor(server.asking(body.access_token))).toBe('Florist');
  expect(await nameFor(withOld)).toBe('Bakery');
  // Whoever founds a company works there, whichever of the two tokens the app holds.
  const founding = { name: 'Tea house', timezone: 'Europe/London', clientKey: crypto.randomUUID() };
  expect((await withOld('POST', '/organizations', founding)).status).toBe(200);
  expect(await nameFor(withOld)).toBe('Tea house');
  // Logging out with the newer token has to end the older one as well, or a forgotten token would
  // outlive the sign-in.
  await server.asking(body.access_token)('POST', '/session/logout');
  expect((await withOld('GET', '/me')).status).toBe(401);
});
