import { expect, test, vi } from 'vitest';
import { LONGEST_SILENCE_MS, shareStream } from './shared-stream.ts';

const nothing = () => {};
const page = { onStatus: nothing, onOpen: nothing, onEvent: nothing, onMissed: nothing, onDoubt: nothing };

test.each([
  ['has not moved since the page read', 'run.5', false],
  ['was behind what the page read', 'run.4', false],
  ['had news before the page listened', 'run.6', true],
  ['comes from a server that has started anew since', 'next.1', true],
])('where another page’s stream %s, at %s, the page has missed something: %s', async (_, at, hasMissed) => {
  // No page of this person has heard anything here before.
  const ben = crypto.randomUUID();
  const place = `${at}.${ben}`;
  // A request that never settles: this page never gets the lock and has to listen to the other
  // one.
  vi.stubGlobal('navigator', { locks: { request: () => new Promise(nothing) } });
  const told: string[] = [];
  const heard = Promise.withResolvers<void>();
  const end = shareStream(ben, `run.5.${ben}`, {
    ...page,
    onMissed: () => told.push('missed'),
    onEvent: (text) => told.push(text),
    onOpen: heard.resolve,
  });
  const holder = new BroadcastChannel(`varno.events.${ben}`);
  // The messages first say where the stream stands, then bring news that moves it from there to
  // run.9.
  const next = `run.9.${ben}`;
  // What it hears from then on comes in order.
  for (const news of [['onPlace', place, place], ['onEvent', 'news'], ['onPlace', next, place], ['onOpen']]) {
    // oxlint-disable-next-line unicorn/require-post-message-target-origin -- a channel has one origin
    holder.postMessage(news);
  }
  // Messages of a channel arrive later, in order. The last one is 'onOpen', so by then all the
  // others have been heard.
  await heard.promise;
  expect(told).toEqual(hasMissed ? ['missed', 'news'] : ['news']);
  end();
  holder.close();
  vi.unstubAllGlobals();
});

test.each([
  ['in their order', [0, 1]],
  ['the other way round', [1, 0]],
])(
  'a page that began slowly, took the stream from itself and is told so %s goes on hearing it',
  async (_, order) => {
    vi.useFakeTimers();
    // Streams made and not yet closed, so its size shows both a lost stream and a doubled one.
    const open = new Set<object>();
    vi.stubGlobal(
      'EventSource',
      class {
        constructor() {
          open.add(this);
        }
        addEventListener = () => {};
        close = () => open.delete(this);
      },
    );
    const asked: { grant: () => unknown; lose: () => void }[] = [];
    const request = (_: string, __: LockOptions, grant: () => unknown) => {
      const { promise, reject } = Promise.withResolvers();
      // A browser rejects the first request in this way when another one steals its lock.
      asked.push({ grant, lose: () => reject(new DOMException('Stolen', 'AbortError')) });
      return promise;
    };
    vi.stubGlobal('navigator', { locks: { request } });
    const end = shareStream('ann', 'run.1.ann', page);
    // Before the browser could tell it that it has the lock, it asks for it as for that of a page that stands still.
    vi.advanceTimersByTime(LONGEST_SILENCE_MS);
    for (const place of order) asked[place]?.grant();
    asked[0]?.lose();
    // Lets the callbacks of the rejected promise run before the streams are counted.
    await vi.advanceTimersByTimeAsync(0);
    expect(open.size).toBe(1);
    end();
    expect(open.size).toBe(0);
    vi.useRealTimers();
    vi.unstubAllGlobals();
  },
);

test('who comes back to the frame hears what happened since they left, however new the first answers are', () => {
  const opened: string[] = [];
  vi.stubGlobal('navigator', {});
  vi.stubGlobal(
    'EventSource',
    class {
      constructor(path: string) {
        // Keeps the place after `after=`, where the stream was asked to go on.
        opened.push(decodeURIComponent(path).split('=')[1] ?? '');
      }
      addEventListener = () => {};
      close = () => {};
    },
  );
  // Each stream is closed as soon as it is shared and hears nothing. So zoe goes on from run.1
  // even when run.5 or next.7 is given, while max, another listener, begins at his own place.
  for (const since of ['run.1.zoe', 'run.5.zoe', 'next.7.zoe', 'next.8.max']) shareStream('', since, page)();
  expect(opened).toEqual(['run.1.zoe', 'run.1.zoe', 'run.1.zoe', 'next.8.max']);
  vi.unstubAllGlobals();
});
