/*
 * Asks the routes as signed-in people and checks answers that depend on who asks and what they did
 * before: language, active organization, colleagues, session and account address. Each test makes
 * its own organization and members on the one shared server, so none builds on another's rows.
 */
import { expect, test } from 'vitest';
import { settings } from '#server/core/settings.ts';
import { openTestServer } from '#server/core/testing.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import type { Me, MyLanguage } from '#shared/records/me.ts';
import type { Person } from '#shared/records/people.ts';

const server = openTestServer();

test('a device’s language is kept for letters, but stays no choice of the person’s', async () => {
  const ann = server.join(server.organization(), 'Ann');
  const language = async () => (await ann.ask<MyLanguage>('GET', '/me/language')).body.language;
  await ann.ask('PUT', '/me/language', { language: 'de', followsDevice: true });
  expect(await language()).toBeNull();
  await ann.ask('PUT', '/me/language', { language: 'fr' });
  expect(await language()).toBe('fr');
  // The device reports again after the choice of "fr"; if both were kept in one column, this would
  // overwrite it.
  await ann.ask('PUT', '/me/language', { language: 'de', followsDevice: true });
  expect(await language()).toBe('fr');
});

test('only one’s own organizations can be made active', async () => {
  const home = server.organization('Home');
  const elsewhere = server.organization('Elsewhere');
  const ann = server.join(home, 'Ann');
  const choose = (organizationId: string) => ann.ask('POST', '/me/active-organization', { organizationId });
  const active = async () => (await ann.ask<Me>('GET', '/me')).body.organization?.name;
  expect((await choose(elsewhere)).status).toBe(404);
  // The refused request must leave the session where it was.
  expect(await active()).toBe('Home');
  // Joining with the same user id is all that changes between the 404 and the 200.
  server.join(elsewhere, 'Ann', 'staff', ann.userId);
  expect((await choose(elsewhere)).status).toBe(200);
  expect(await active()).toBe('Elsewhere');
});

test('a guest knows the people they talk with, and nobody else', async () => {
  const organizationId = server.organization();
  const ann = server.join(organizationId, 'Ann');
  const gus = server.join(organizationId, 'Gus', 'guest');
  // She is in no conversation with the guest, so she must show up in the first list below and be
  // absent from the second.
  server.join(organizationId, 'Cleo');
  makeConversation([ann, gus], { name: 'parts' });
  const names = async ({ ask }: typeof ann) =>
    (await ask<{ data: Person[] }>('GET', '/people')).body.data.map(({ name }) => name);
  expect(await names(ann)).toEqual(['Ann', 'Cleo', 'Gus']);
  expect(await names(gus)).toEqual(['Ann', 'Gus']);
});

test('a session ends with its sign-out', async () => {
  const ann = server.join(server.organization(), 'Ann');
  expect((await ann.ask('POST', '/session/logout')).body).toEqual({ redirectTo: '/signed-out' });
  // 401 and not 403: here the session itself is gone, whereas somebody who merely left an
  // organization stays signed in.
  expect((await ann.ask('GET', '/me')).status).toBe(401);
});

test('“Your Halvo Account” is where people reach it, whatever a proxy calls this server', async () => {
  const ann = server.join(server.organization(), 'Ann');
  const { url } = settings;
  // The test server is reached by another address than this one, so the expected link can only
  // come from the settings. They are shared by the whole module, hence the old value is put back
  // at the end.
  settings.url = 'https://varno.example';
  expect((await ann.ask<Me>('GET', '/me')).body.accountUrl).toBe('https://varno.example/halvo-account');
  settings.url = url;
});
