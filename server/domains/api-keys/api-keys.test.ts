/*
 * Tries API keys from end to end on one test server: a signed-in member makes a key, and `ask`
 * then uses it with nothing but the bearer header. The tests share one organization, in which Ann
 * is joined and confirmed once at load, so a key made for her in one test is still there in the
 * next. Between them they hold which routes a key reaches, how repeated sends are told apart, that
 * the reference agrees with the routes, and where and when a key is refused.
 */
import { randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import { sql, update, write } from '#server/core/database.ts';
import { openTestServer } from '#server/core/testing.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { domains } from '#server/domains/index.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import { endMembership } from '#server/domains/people/public/end-membership.ts';
import { joinOrganization } from '#server/domains/people/public/join-organization.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';
import type { ApiKey, NewApiKeyAnswer } from '#shared/records/apps.ts';
import type { ChatMessage } from '#shared/records/chat.ts';
import type { Me } from '#shared/records/me.ts';
import { API_REACH } from '#shared/vocabulary/api-reach.ts';

const server = openTestServer();
const organizationId = server.organization();
const ann = server.join(organizationId, 'Ann', 'owner');
// Whoever is in charge confirms each sign-in; a key counts as confirmed.
write(() => update('organizations', { authenticatorRequired: true }, sql`id = ${organizationId}`));
/**
 * An update touches only rows that exist, so this has to come after the join whose sessions it
 * marks.
 */
const confirm = ({ userId }: typeof ann) =>
  write(() => update('sessions', { authenticator: true }, sql`userId = ${userId}`));
confirm(ann);

/**
 * The secret is taken from the answer to the POST, since the list of keys shows no more than a
 * hint of it.
 */
const keyOf = async (who: typeof ann, access: 'read' | 'write') =>
  (await who.ask<NewApiKeyAnswer>('POST', '/api-keys', { name: 'Report', access })).body.secret;

const joinElsewhere = (userId: string, elsewhere: string) =>
  write(() => joinOrganization({ organizationId: elsewhere, userId, role: 'staff' }));

/** As a script asks: with the key and nothing else. */
async function ask<Body>(key: string, method: string, path: string, body?: object | string) {
  // '/me' becomes '/api/v1/me', and '/api-keys' gets the prefix too, as it lacks the slash after
  // 'api'. Paths that already begin with '/api/' go out unchanged.
  const answer = await server.fetch(path.startsWith('/api/') ? path : `/api/v1${path}`, {
    method,
    headers: { authorization: `Bearer ${key}`, 'x-file-name': 'list.txt' },
    body: body === undefined ? null : typeof body === 'string' ? body : JSON.stringify(body),
  });
  const text = await answer.text();
  // An empty answer has no JSON to read and JSON.parse would throw on it, so whatever is not
  // marked as JSON comes back as text.
  const isJson = answer.headers.get('content-type')?.includes('json');
  return { status: answer.status, body: (isJson ? JSON.parse(text) : text) as Body };
}

test('a key acts as its maker, where keys may go, as long as they are on the team', async () => {
  const ada = server.join(organizationId, 'Ada', 'admin');
  confirm(ada);
  // Within this test `write` is a secret and hides the database function of the same name.
  const [read, write] = [await keyOf(ada, 'read'), await keyOf(ada, 'write')];
  const channel = makeConversation([ann, ada], { name: 'general' });
  const say = (key: string) =>
    ask<ChatMessage>(key, 'POST', `/chat/conversations/${channel}/messages`, {
      text: 'Hello',
      clientKey: randomUUID(),
    });
  expect((await say(read)).status).toBe(403);
  const said = await say(write);
  expect(said.body.author?.name).toBe('Ada');

  const ticket = makeTicket(organizationId, { mailboxId: makeMailbox(organizationId) });
  const allowed: [method: string, path: string, body?: object | string][] = [
    ['GET', '/chat/sidebar'],
    ['GET', '/chat/channels'],
    ['GET', `/chat/conversations/${channel}/messages`],
    ['GET', `/chat/messages/${said.body.id}/thread`],
    ['PATCH', `/chat/messages/${said.body.id}`, { text: 'Hello again', mentions: [] }],
    ['POST', `/chat/messages/${said.body.id}/reactions`, { emoji: '🍵' }],
    ['POST', `/chat/messages/${said.body.id}/pin`],
    ['DELETE', `/chat/messages/${said.body.id}`],
    ['POST', '/chat/direct', { membershipIds: [ann.membershipId] }],
    ['GET', '/tickets?view=all'],
    ['GET', `/tickets/${ticket}`],
    ['PATCH', `/tickets/${ticket}`, { priority: 'high' }],
    ['GET', `/tickets/${ticket}/discussion`],
    ['POST', '/tickets', { subject: 'Van', clientKey: randomUUID() }],
    ['POST', `/tickets/${ticket}/messages`, { kind: 'reply', text: 'Tomorrow' }],
    ['POST', '/tickets/bulk', { ids: [ticket], action: 'done' }],
    ['POST', '/files', 'Tea'],
    ['GET', '/people'],
    ['GET', '/search?q=tea'],
    ['GET', '/mailboxes'],
    ['GET', '/categories'],
    ['GET', '/me'],
  ];
  for (const [method, path, body] of allowed) {
    // One after the other: the last ones undo the first.
    const { status } = await ask(write, method, path, body);
    expect(status, `${method} ${path}`).toBeOneOf([200, 201, 204]);
    // The read key repeats each change after the write key has made it. It must get 403 even for
    // the message that was just deleted, so the refusal hangs on the key and not on the record.
    if (method !== 'GET') expect((await ask(read, method, path, body)).status, path).toBe(403);
  }
  const elsewhere = server.organization('Another company');
  // Ada is now in two organizations, but her key belongs to the one it was made in, so `/me` may
  // name that one alone.
  joinElsewhere(ada.userId, elsewhere);
  const { body: me } = await ask<Me>(read, 'GET', '/me');
  expect(me.user.displayName).toBe('Ada');
  expect(me.organizations.map(({ id }) => id)).toEqual([organizationId]);

  // The keys go with the membership, so the secret is unknown from here on: 401, not the 403 of a
  // known key in the wrong place.
  endMembership(ada.membershipId);
  expect((await ask(write, 'GET', '/people')).status).toBe(401);
  const { data } = (await ann.ask<{ data: ApiKey[] }>('GET', '/api-keys')).body;
  // Holds because Ann has made no key so far. A test put before this one that makes her a key
  // would break it.
  expect(data).toEqual([]);
});

test('what comes again under its client key counts once, and other words under it are refused', async () => {
  const key = await keyOf(ann, 'write');
  const channel = makeConversation([ann], { name: 'reports' });
  const messages = `/chat/conversations/${channel}/messages`;
  const poll = (question: string) => ({ poll: { question, options: ['Yes', 'No'] } });
  for (const [path, one, other] of [
    [messages, { text: 'Monday' }, { text: 'Tuesday' }],
    [messages, poll('Monday?'), poll('Tuesday?')],
    ['/tickets', { subject: 'Monday' }, { subject: 'Tuesday' }],
  ] as const) {
    // One client key for the four sends of a row: the refused empty one, the first, its repeat and
    // the one with other words.
    const clientKey = randomUUID();
    const send = (words: object) => ask<{ id?: string }>(key, 'POST', path, { ...words, clientKey });
    // What was refused has not used the key.
    expect((await send({})).status).toBe(422);
    const first = await send(one);
    expect(await send(one)).toEqual(first);
    expect(await send(other)).toMatchObject({ status: 409, body: { error: { code: 'key_taken' } } });
  }
});

test('the reference lists all that keys reach', () => {
  // 'GET /tickets?view=all' becomes 'GET /tickets', and any name after a colon becomes ':id', so
  // the two sides may name their parameters differently.
  const plain = (request: string) => request.replace(/\?.*/, '').replaceAll(/:\w+/g, ':id');
  const reached = domains
    .flatMap(({ routes = [] }) => routes)
    .filter(({ access }) => access?.key)
    .map(({ method, path }) => plain(`${method} ${path.replace('/api/v1', '')}`));
  const listed = API_REACH.flatMap(({ requests }) => requests.map(({ request }) => plain(request)));
  // The reference may list a request twice, say with different queries, and the Set folds these.
  // The routes are not folded, so each has to be there exactly once.
  expect([...new Set(listed)].toSorted()).toEqual(reached.toSorted());
});

test('a key goes nowhere else, and not too often', async () => {
  const closed = domains
    .flatMap(({ routes = [] }) => routes)
    .filter(({ access }) => access && !access.key)
    .map(({ method, path }) => ({
      method,
      path: path.replaceAll(/:\w+/g, randomUUID()),
    }));
  // With an empty list the loop below would pass without asking anything.
  expect(closed.length).toBeGreaterThan(200);
  let key = '';
  for (const [place, { method, path }] of closed.entries()) {
    // No key asks more than 300 times in this loop, as a 429 would stand where 403 is expected:
    // places 0 to 299 share the first key, 300 to 599 the second.
    if (place % 300 === 0) key = await keyOf(ann, 'write');
    expect((await ask(key, method, path, method === 'GET' ? undefined : {})).status, path).toBe(403);
  }
  // Promise.all keeps the order of asking, so the last entry is the 301st request of this batch,
  // on top of what the key asked in the loop.
  const asked = await Promise.all(Array.from({ length: 301 }, () => ask(key, 'GET', '/me')));
  expect(asked.at(-1)?.status).toBe(429);
});
