import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { settings } from '#server/core/settings.ts';
import { openTestServer, passTime } from '#server/core/testing.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import type { Call } from '#shared/records/calls.ts';
import type { CallSibboState, ListeningBegun } from '#shared/records/listening.ts';
import type { MeetingLive } from '#shared/records/meetings.ts';
import { goOnListening } from './server-listener.ts';

/** The keys of the pages that were opened, the latest last. */
const opened = vi.hoisted((): string[] => []);
vi.mock('#server/core/files/browser.ts', () => ({
  BROWSER_PARAMETERS: [],
  findBrowser: async () => 'a browser',
  withBrowserFolder: (work: (folder: string) => unknown) => work('its folder'),
}));
vi.mock('#server/core/files/programs.ts', async (original) => ({
  ...(await original<object>()),
  runProgram: (_: string, parameters: readonly string[], { signal }: { signal: AbortSignal }) => {
    opened.push(parameters.at(-1)?.split('#')[1] ?? '');
    return new Promise((_resolve, reject) => {
      signal.addEventListener('abort', () => reject(new Error('It was ended.')));
    });
  },
}));

const server = openTestServer();
const organizationId = server.organization();
const hosts = ['Ann', 'Ben', 'Cat'].map((name) => server.join(organizationId, name, 'owner'));
let stop = goOnListening();
afterAll(() => stop());
beforeAll(async () => {
  settings.speech.url = 'http://127.0.0.1:1';
  await hosts[0]?.ask('PATCH', '/ketto-ai', { enabled: true });
  await Promise.all(hosts.map(({ ask }) => ask('PUT', '/ketto-ai/consent', { agree: true })));
});

async function callOf(host: (typeof hosts)[number]) {
  const conversationId = makeConversation(hosts, { kind: 'group' });
  const { body } = await host.ask<Call>('POST', '/calls', { conversationId });
  const path = `/calls/${body.id}/sibbo`;
  return {
    add: async () => (await host.ask('POST', path, { canListen: false })).status,
    sibbo: async () => (await host.ask<CallSibboState>('GET', path)).body.sibbo,
    live: async (id = '') => (await host.ask<MeetingLive>('GET', `/sibbo/meetings/${id}/live`)).body,
  };
}

/** What the page does that was opened last. */
async function tell<Answer>(what: string, given = {}): Promise<Answer> {
  const answer = await server.fetch(`/api/sibbo-listener/${opened.at(-1)}/${what}`, {
    method: 'POST',
    headers: { 'x-ketto-request': '1', 'content-type': 'application/json' },
    body: JSON.stringify(given),
  });
  return (await answer.json()) as Answer;
}
async function beginListening(): Promise<ListeningBegun> {
  const begun = await tell<ListeningBegun>('listen');
  if (!begun.announced) await tell('announced', { session: begun.session });
  await tell('beat', { session: begun.session });
  return begun;
}

test('where the server stopped while it listened, everybody reads so, and it goes on by itself', async () => {
  const { add, sibbo, live } = await callOf(hosts[0]!);
  expect(await add()).toBe(200);
  await vi.waitUntil(() => opened.length === 1);
  await beginListening();
  expect((await sibbo())?.state).toBe('live');
  stop();
  await new Promise((resolve) => {
    setImmediate(resolve);
  });
  passTime(60_000);
  stop = goOnListening();
  expect((await sibbo())?.state).toBe('paused');
  await vi.waitUntil(() => opened.length === 2);
  expect(await beginListening()).toMatchObject({ announced: false, state: 'live' });
  const now = await sibbo();
  expect(now?.state).toBe('live');
  const [pause, ...more] = (await live(now?.meetingId)).meeting.pauses;
  expect(more).toEqual([]);
  expect(Date.parse(pause?.to ?? '') - Date.parse(pause?.from ?? '')).toBeGreaterThan(55_000);
});

test('of hosts who add Sibbo at the same time, no more get a listener than there are', async () => {
  const calls = await Promise.all(hosts.slice(1).map(callOf));
  const answers = await Promise.all(calls.map(({ add }) => add()));
  expect(new Set(answers)).toEqual(new Set([200, 409]));
});
