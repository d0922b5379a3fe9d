/*
 * Drives `followPersonChat` and `helpJson` against a stubbed `fetch`, so that the requests, the
 * reading of answers and the making of errors run as they do on the page. The first test hands out
 * scripted answers one by one and checks which place each poll asked from. The second checks what
 * becomes of refusals, unreadable answers and requests given up by the caller.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { PersonChatMessage } from '#shared/records/live-chat.ts';
import { HelpError, helpJson } from './help-fetch.ts';
import { followPersonChat } from './person-chat.ts';

const answer = (status: number, body: unknown) => new Response(JSON.stringify(body), { status });
/**
 * Messages carry nothing but an id, as the loop reads nothing else of them.
 */
const said = (...ids: string[]) => answer(200, { messages: ids.map((id) => ({ id })) });

afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

test('a chat is followed from what its polls have read, over lines that break, until it ends', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const asked: (string | null)[] = [];
  const answers = [
    () => said('1', '2'),
    () => Promise.reject(new TypeError('No network')),
    () => said('3'),
    () => answer(503, {}),
    () => said(),
    () => answer(404, { error: { message: 'That chat has ended.' } }),
  ];
  // Requests go to a bare path, which `URL` cannot parse without a base. The number of polls so
  // far picks the answer.
  vi.stubGlobal('fetch', (url: string) => {
    asked.push(new URL(url, 'http://localhost').searchParams.get('after'));
    return Promise.resolve(answers[asked.length - 1]?.());
  });
  const heard: PersonChatMessage[] = [];
  const onGone = vi.fn<() => void>();
  const following = followPersonChat('key', {
    signal: new AbortController().signal,
    onMessages: (messages) => void heard.push(...messages),
    onGone,
  });
  // Two of the six answers fail and each costs a retry wait of 5 seconds, so 20 seconds reach the
  // end. The async form lets promises settle between the timers.
  await vi.advanceTimersByTimeAsync(20_000);
  await following;
  // The place moves only with messages read: 2 after the first poll, still 2 after the broken
  // line, 3 after the next. Neither the 503 nor the empty answer moves it.
  expect(asked).toEqual([null, '2', '2', '3', '3', '3']);
  expect(heard.map(({ id }) => id)).toEqual(['1', '2', '3']);
  expect(onGone).toHaveBeenCalledOnce();
});

test('a failure tells what the server said, or that nothing came', async () => {
  // The first detail has no issue and gets an empty one, the second has no path and is dropped.
  // The empty message gives way to the general one.
  const details = [{ path: 'email' }, { issue: 'too long' }];
  vi.stubGlobal('fetch', () => Promise.resolve(answer(422, { error: { message: '', details } })));
  const failure = (await helpJson('/x').catch((error: unknown) => error)) as HelpError;
  expect(failure).toMatchObject({ status: 422, details: [{ path: 'email', issue: '' }] });
  expect(failure.message).toBe('Something went wrong. Please try again.');

  // Status 200 with a body that is no JSON fails while it is read, and counts as no answer: status
  // 0.
  vi.stubGlobal('fetch', () => Promise.resolve(new Response('<html>')));
  await expect(helpJson('/x')).rejects.toMatchObject({ status: 0 });
  const leaving = new AbortController();
  // The caller's own abort comes through as it is, not turned into a `HelpError`, so that leaving
  // does not look like a dead line.
  vi.stubGlobal('fetch', (_: string, { signal }: RequestInit) => Promise.reject(signal?.reason));
  leaving.abort();
  await expect(helpJson('/x', { signal: leaving.signal })).rejects.toThrow('aborted');
});
