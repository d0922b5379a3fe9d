/*
 * Runs both kinds of help client against a stubbed `fetch` that notes method, address and visitor
 * token of a request and replies with whatever `answer` builds at that moment. The tests follow a
 * chat's key: when it is stored, sent, replaced and dropped. Browser storage and the record are
 * emptied before each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { helpClient } from './queries.ts';

type Asked = [method: string, url: string, token: string | null];
let asked: Asked[] = [];
/**
 * Builds a new response per request, since the body of a `Response` can be read just once.
 */
let answer: () => Response;

beforeEach(() => {
  localStorage.clear();
  asked = [];
  vi.stubGlobal('fetch', async (url: string, init: RequestInit) => {
    asked.push([init.method ?? 'GET', url, new Headers(init.headers).get('x-varno-help-token')]);
    return answer();
  });
});
afterEach(() => vi.unstubAllGlobals());

const session = { id: 's', state: 'ai', turns: [] };
const person = { firstName: 'Val', lastName: 'Ito', email: 'val@mail.example' };

test.each([
  ['beside the session', { session, token: 'new' }],
  ['in it', { ...session, token: 'new' }],
])('a visitor’s key is kept when it comes %s, and takes the place of the old one', async (_, started) => {
  const client = helpClient('web');
  expect(await client.read()).toBeNull();
  await expect(client.turn('Hello', 'key')).rejects.toMatchObject({ status: 404, message: 'No chat yet.' });
  // Without a stored key `askOwn` throws its own 404 before any request; `read` turns that into
  // null, `turn` passes it on.
  expect(asked).toEqual([]);

  client.keepChatToken('s', 'old');
  answer = () => Response.json(started);
  expect(await client.start({ person })).toMatchObject(session);
  await client.read();
  expect(asked).toEqual([
    ['POST', '/api/help/v1/sessions', null],
    ['GET', '/api/help/v1/session', 'new'],
  ]);
  // The server does not know it any more.
  answer = () => new Response(null, { status: 404 });
  expect(await client.read()).toBeNull();
  expect(client.chatToken('s')).toBeNull();
});

test('a chat that could not be ended is forgotten by a visitor’s page', async () => {
  const client = helpClient('web');
  client.keepChatToken('s', 'key');
  answer = () => new Response('<html>', { status: 502 });
  await expect(client.end()).rejects.toMatchObject({ status: 502 });
  // The key goes in a `finally`, so it is dropped although `end` rejects.
  expect(client.chatToken('s')).toBeNull();
});

test('a member has a key for each session', async () => {
  const client = helpClient('app');
  answer = () => Response.json({ ...session, token: 'chat' });
  await client.read();
  expect([client.chatToken('s'), client.chatToken('other')]).toEqual(['chat', null]);
  answer = () => new Response(null, { status: 404 });
  expect(await client.read()).toBeNull();
});
