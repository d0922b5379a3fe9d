import { expect, test } from 'vitest';
import { startSession } from '#server/core/accounts.ts';
import { makeUser, openTestServer } from '#server/core/testing.ts';

const server = openTestServer();
const organizationId = server.organization();
const who = {
  member: server.join(organizationId, 'Ann', 'read_only').ask,
  guest: server.join(organizationId, 'Gus', 'guest').ask,
  newcomer: server.asking(startSession(makeUser('Sam'), null)),
  stranger: server.asking('no-such-session'),
};

/** Who may read what: members everything, guests little, people without an organization only their own. */
test.each<[path: string, guest: number, newcomer: number]>([
  ['/me', 200, 200],
  ['/me/language', 200, 200],
  ['/me/unread', 200, 200],
  ['/chat/sidebar', 200, 403],
  ['/people', 200, 403],
  ['/me/nickname', 403, 403],
  ['/team/nicknames', 403, 403],
  ['/pictures', 403, 403],
  ['/varno-settings', 403, 403],
  ['/tickets', 403, 403],
  ['/tickets/counts', 403, 403],
  ['/inbox-whose', 403, 403],
  ['/categories', 403, 403],
  ['/rules', 403, 403],
  ['/saved-replies', 403, 403],
  ['/mailboxes', 403, 403],
  ['/crm-link', 403, 403],
])('%s', async (path, guest, newcomer) => {
  const asked = Object.entries(who).map(async ([name, ask]) => [name, (await ask('GET', path)).status]);
  const statuses = Object.fromEntries(await Promise.all(asked)) as Record<string, number>;
  expect(statuses).toEqual({ member: 200, guest, newcomer, stranger: 401 });
});

test('another site cannot act for a person who is signed in here', async () => {
  const { token } = server.join(organizationId, 'Ben');
  const headers = { cookie: `varno_session=${token}`, 'content-type': 'text/plain' };
  const answer = await server.fetch('/api/v1/session/logout', { method: 'POST', headers });
  expect(answer.status).toBe(403);
  expect((await server.asking(token)('GET', '/me')).status).toBe(200);
});
