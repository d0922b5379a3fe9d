/*
 * Checks how a stream of server events is read and kept alive. The parser is fed pieces as a
 * network might cut them. The stream then runs on a false clock against a replaced `phoneFetch`,
 * through loss, pause, return and a refused sign-in.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { installPhone } from './testing.ts';

installPhone('ios');
const { eventParser } = await import('./event-stream.ts');

// Each event is written as name, data and last id. Without a name it is "message", without data it
// is not told at all, and an id with a null character is ignored, so 7 stays.
test.each([
  ['in one piece', ['event: varno\ndata: one\ndata: two\nid: 7\n\n'], ['varno one\ntwo 7']],
  [
    'cut within a line’s end',
    ['data: one\r', '\n\r\ndata: two\r\n\r', '\n'],
    ['message one ', 'message two '],
  ],
  ['without data', ['event: varno\n\n', ': still here\n\n'], []],
  ['with a broken id', ['id: 7\ndata: one\n\nid: 8\0\ndata: two\n\n'], ['message one 7', 'message two 7']],
])('events %s', (_, pieces, events) => {
  const heard: string[] = [];
  const { take } = eventParser(({ event, data, lastEventId }) =>
    heard.push(`${event} ${data} ${lastEventId}`),
  );
  for (const piece of pieces) take(piece);
  expect(heard).toEqual(events);
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('a stream goes on after losses, rests in the background, and is over with the sign-in', async () => {
  vi.useFakeTimers();
  const asked: (string | null)[] = [];
  let answer = () => new Response('retry: 500\nid: 7\ndata: one\n\n');
  vi.doMock('./phone-fetch.ts', () => ({
    phoneFetch: async (_: string, { headers }: RequestInit) => {
      // Shows where each request asks the server to go on from.
      asked.push(new Headers(headers).get('last-event-id'));
      return answer();
    },
  }));
  // The module was already loaded above with the real `phoneFetch`. Only a fresh import gets the
  // replaced one.
  vi.resetModules();
  const fresh = await import('./event-stream.ts');
  const heard: string[] = [];
  const onerror = vi.fn<() => void>();
  const stream = Object.assign(fresh.openStream('/api/v1/events'), { onerror });
  stream.addEventListener('message', ({ data }) => heard.push(data));
  // The answer ends at once and asks for 500 ms of rest, so a second request fits into 600 ms and
  // a third does not.
  await vi.advanceTimersByTimeAsync(600);
  expect([asked, heard]).toEqual([
    [null, '7'],
    ['one', 'one'],
  ]);
  fresh.pauseStreams();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(asked).toHaveLength(2);
  answer = () => new Response('', { status: 401 });
  // The losses before may have been told as errors. Only those after the 401 are to count.
  onerror.mockClear();
  fresh.resumeStreams();
  await vi.advanceTimersByTimeAsync(60_000);
  // One request on the return, then none for a minute: a 401 ends the stream instead of starting
  // another try.
  expect(asked).toHaveLength(3);
  expect(onerror).toHaveBeenCalledOnce();
  vi.doUnmock('./phone-fetch.ts');
});
