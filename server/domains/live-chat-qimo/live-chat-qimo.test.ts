import { expect, test } from 'vitest';
import { openTestServer } from '#server/core/testing.ts';
import type { KnowledgeRow, SavedChatFlow } from '#shared/records/live-chat-assistant.ts';
import type { LiveChatFlow } from '#shared/vocabulary/chat-flow.ts';

const server = openTestServer();

const hello: LiveChatFlow = {
  version: 1,
  root: 'aaaaaaaa',
  nodes: [{ id: 'aaaaaaaa', kind: 'say', text: 'Hello', next: null }],
};

test('each change of the steps is a version, the same ones sent again are none', async () => {
  const ann = server.join(server.organization(), 'Ann', 'owner');
  const put = async (tree: LiveChatFlow) =>
    (await ann.ask<SavedChatFlow>('PUT', '/live-chat/tree', tree)).body;
  expect((await ann.ask('GET', '/live-chat/tree')).body).toEqual({ tree: null, version: null });
  expect(await put(hello)).toEqual({ tree: hello, version: 1 });
  expect(await put(hello)).toEqual({ tree: hello, version: 1 });
  const empty: LiveChatFlow = { version: 1, root: null, nodes: [] };
  expect(await put(empty)).toEqual({ tree: empty, version: 2 });
  const lost = await ann.ask('PUT', '/live-chat/tree', { ...hello, root: 'bbbbbbbb' });
  expect([lost.status, lost.body]).toMatchObject([422, { error: { details: [{ path: 'root' }] } }]);
});

test('as much knowledge as there may be is kept, in its order, each organization’s for itself', async () => {
  const [ann, ben] = [1, 2].map(() => server.join(server.organization(), 'Ann', 'owner'));
  const rows = Array.from(
    { length: 200 },
    (_, n): KnowledgeRow => ({
      id: crypto.randomUUID(),
      kind: 'qa',
      title: `${n}`,
      body: '答'.repeat(4000),
      price: null,
    }),
  );
  const saved = await ann?.ask('PUT', '/live-chat/knowledge', { items: rows });
  expect([saved?.status, saved?.body]).toEqual([200, { items: rows }]);
  // The ids come from pages, and another organization may send the same.
  const theirs = rows.slice(0, 1);
  expect((await ben?.ask('PUT', '/live-chat/knowledge', { items: theirs }))?.body).toEqual({ items: theirs });
  expect((await ann?.ask('GET', '/live-chat/knowledge'))?.body).toEqual({ items: rows });
  expect((await ann?.ask('PUT', '/live-chat/knowledge', { items: [...theirs, ...theirs] }))?.status).toBe(
    422,
  );
  expect((await ann?.ask('GET', '/live-chat/knowledge'))?.body).toEqual({ items: rows });
});
