/*
 * Checks who hears an event, what a page gets that reconnects with the last id it saw, and how
 * streams end. `openPage` plays the browser: it reads a stream into one text, from which the tests
 * take the types and ids of the events. A page that left hands its last id to a new one, which
 * then gets either what it missed or a single `reset`.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { LiveEvent } from '#shared/records/live-events.ts';
import { moveClock } from './clock.ts';
import { closeStreamsOf, startKeepAlive } from './event-streams.ts';
import { type Audience, emit, openStream } from './live-events.ts';

const ann = { sessionId: 's1', userId: 'u1', organizationId: 'o1', membershipId: 'm1', guest: false };
const ticket: LiveEvent = { type: 'ticket', ticketId: 't1' };

/** A page: what it has read so far, and the id that its browser would send when it reconnects. */
function openPage(listener = ann, lastEventId: string | null = null) {
  const ended = vi.fn<() => void>();
  const leaving = new AbortController();
  const decoder = new TextDecoder();
  let text = '';
  const page = new WritableStream<Uint8Array>({ write: (part) => void (text += decoder.decode(part)) });
  // Reading begins at once and goes on in the background. Aborting `leaving` cancels the stream
  // and rejects `reading`, which is why `leave` expects a rejection.
  const reading = openStream(listener, lastEventId, () => ended).body?.pipeTo(page, leaving);
  return {
    ended,
    reading,
    leave: () => {
      leaving.abort();
      return expect(reading).rejects.toThrow('aborted');
    },
    read: async () => {
      // Lets the parts that are already under way arrive in `text` first. `setImmediate` is not
      // among the faked timers, so this really waits.
      await new Promise(setImmediate);
      // Goes through the whole text each time, so it answers everything since the page was opened,
      // not just what is new.
      return [...text.matchAll(/"type":"(\w+)"|event: (reset)/g)].map(([, type, reset]) => type ?? reset);
    },
    lastEventId: () => [...text.matchAll(/^id: (.+)$/gm)].at(-1)?.[1] ?? null,
  };
}

let stop: () => void;
beforeEach(() => {
  // Only intervals are faked, so a test can run through a minute of keep-alive at once while
  // streams and promises go on as usual.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  stop = startKeepAlive();
});
afterEach(() => {
  stop();
  vi.useRealTimers();
});

test.each<[string, Audience, Partial<typeof ann>, boolean]>([
  ['a colleague', { organizationId: 'o1' }, {}, true],
  ['a guest, of what concerns the members', { organizationId: 'o1' }, { guest: true }, false],
  ['another organization', { organizationId: 'o2' }, {}, false],
  ['a guest, of their own channel', { membershipIds: ['m0', 'm1'] }, { guest: true }, true],
  ['somebody else', { membershipIds: ['m0'] }, {}, false],
  [
    'the person, wherever they work',
    { userIds: ['u1', 'u2'] },
    { organizationId: 'o2', membershipId: 'm9' },
    true,
  ],
])('tells %s: %o', async (_who, audience, change, hears) => {
  const page = openPage({ ...ann, ...change });
  emit(audience, ticket);
  expect(await page.read()).toEqual(hears ? ['ticket'] : []);
});

test('a page that comes back hears what it missed, in order, and nothing twice', async () => {
  const before = openPage();
  emit({ organizationId: 'o1' }, ticket);
  await before.read();
  await before.leave();
  emit({ organizationId: 'o1' }, { type: 'sidebar' });
  emit({ organizationId: 'o2' }, { type: 'pictures' });
  emit({ organizationId: 'o1' }, { type: 'typing', conversationId: 'c1', membershipId: 'm2' });
  emit({ organizationId: 'o1' }, { type: 'codes' });
  const after = openPage(ann, before.lastEventId());
  // Of the four events meanwhile, 'pictures' went to another organization, and 'typing' is not
  // told afterwards to a page that was away.
  expect(await after.read()).toEqual(['sidebar', 'codes']);
  expect(await openPage(ann, after.lastEventId()).read()).toEqual([]);
});

// Each case turns the last id into one that cannot be continued, by changing its first or last
// part between dots, or lets something happen first. That runs after the missed event was emitted
// and before the new stream opens.
test.each<[string, (heard: string) => string]>([
  ['from before a restart', (heard) => heard.replace(/^[^.]+/, 'earlier')],
  ['that is no id of ours', () => 'nonsense'],
  ['that somebody else heard', (heard) => heard.replace(/[^.]+$/, 'm2')],
  [
    'of long ago',
    (heard) => {
      moveClock(10 * 60_000);
      return heard;
    },
  ],
  [
    'after which too much happened',
    (heard) => {
      for (let count = 0; count < 5000; count += 1) emit({ organizationId: 'o1' }, ticket);
      return heard;
    },
  ],
])('a page that comes back with an id %s starts afresh', async (_what, idAfter) => {
  const before = openPage();
  await before.read();
  await before.leave();
  emit({ organizationId: 'o1' }, ticket);
  const after = openPage(ann, idAfter(before.lastEventId() ?? ''));
  expect(await after.read()).toEqual(['reset']);
  expect(await openPage(ann, after.lastEventId()).read()).toEqual([]);
});

test('a page that stops reading is cut off; one that reads stays', async () => {
  const stuckEnded = vi.fn<() => void>();
  const stuck = openStream(ann, null, () => stuckEnded);
  const page = openPage();
  // Nobody has read from `stuck` up to here, whereas `page` has been read all along, so the same
  // minute ends only one of them.
  await vi.advanceTimersByTimeAsync(60_000);
  await expect(stuck.text()).rejects.toThrow('stopped reading');
  expect(stuckEnded).toHaveBeenCalledOnce();
  emit({ organizationId: 'o1' }, ticket);
  expect(await page.read()).toEqual(['ticket']);
});

test('every way a stream ends is told once', async () => {
  // The second page has a session of its own, so that `closeStreamsOf` ends it and leaves the
  // third to `stop`.
  const [left, signedOut, stopped] = [openPage(), openPage({ ...ann, sessionId: 's2' }), openPage()];
  await left.leave();
  closeStreamsOf('s2');
  expect(stopped.ended).not.toHaveBeenCalled();
  stop();
  // These two streams are closed by the server, so reading them ends without an error, unlike that
  // of the page that left.
  await Promise.all([signedOut.reading, stopped.reading]);
  // The first two had ended before `stop` ran, so this also shows that it does not tell their end
  // again.
  for (const page of [left, signedOut, stopped]) expect(page.ended).toHaveBeenCalledOnce();
});
