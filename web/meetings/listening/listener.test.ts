/** What whoever listens does between its host's presses, the room and the server. */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ListeningBeat } from '#shared/records/listening.ts';
import { createSibboListener, type ListenerStatus } from './listener.ts';

/**
 * The mock factories run before the imports of this file, so what they share must be hoisted with
 * them. Tests steer the mocks through this object and read from it what was heard, left and asked.
 */
const made = vi.hoisted(() => ({
  sayAloud: async () => {},
  hear: (() => {}) as (identity: string, samples: Int16Array) => void,
  heard: [] as string[],
  left: [] as string[],
  asked: [] as string[],
  isAway: false,
  state: 'live' as ListeningBeat['state'],
}));

vi.mock('./announcement.ts', () => ({ playAnnouncementInRoom: () => made.sayAloud() }));
// The listener's own onSound is kept, so a test can feed it samples as if a microphone had caught
// them.
vi.mock('./sound/capture.ts', () => ({
  createListenCapture: ({ onSound }: { onSound: typeof made.hear }) => {
    made.hear = onSound;
    return { sync: async () => [], stop: () => {} };
  },
}));
// The segmenter is not mocked, so a speaker turns up here only once real segmenting has closed a
// piece.
vi.mock('./sound/sending.ts', () => ({
  createListenQueue: () => ({
    push: ({ heard }: { heard: { speaker: string } }) => made.heard.push(heard.speaker),
    leave: ({ heard }: { heard: { speaker: string } }) => made.left.push(heard.speaker),
    hurry: () => {},
    drained: async () => {},
    finished: async () => {},
  }),
}));
vi.mock('./queries.ts', async () => {
  // Loaded inside the factory, because the listener tells errors apart with instanceof and needs
  // the same class.
  const { ApiError } = await import('#web/foundation/api.ts');
  const answers = <Answer>(what: string, answer: () => Answer) =>
    vi.fn(async () => {
      // Noted before the failure, so attempts made while the server is away count as asked too.
      made.asked.push(what);
      if (made.isAway) throw new ApiError(0, 'network', 'Nobody answers.');
      return answer();
    });
  // The beat of 15 seconds sets how long the tests below must wait for the server's word to take
  // effect.
  const begun = { nextSeq: 0, notice: 'call', announced: false, state: 'live', beatMs: 15_000 };
  return {
    listenApi: {
      listen: answers('listen', () => ({ ...begun, session: 'a session of it' })),
      announced: answers('announced', () => ({})),
      beat: answers('beat', () => ({ state: made.state })),
      pause: answers('pause', () => {
        // Later beats then answer 'paused', as a server that knows of the pause would.
        made.state = 'paused';
        return {};
      }),
    },
  };
});

const room = { tracks: () => [], publishSound: async () => () => {} };
let here: typeof room | null = room;
let statuses: ListenerStatus[] = [];
let listener: ReturnType<typeof createSibboListener>;

const begin = () => {
  listener = createSibboListener({
    path: '/calls/1/sibbo',
    meetingId: 'm',
    room: () => here,
    onStatus: (status) => statuses.push(status),
  });
};
/**
 * Even 0 ms is useful: it lets waiting promises and timers that are due run.
 */
const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms);
/** Whether it hears what somebody says now. */
const hears = (who: string) => {
  // Loud samples followed by as many silent ones, so that the segmenter sees the end of the speech
  // and hands the piece over.
  made.hear(who, new Int16Array(16_000).fill(3000));
  made.hear(who, new Int16Array(16_000));
  return made.heard.includes(who);
};

beforeEach(() => {
  vi.useFakeTimers();
  // Changed in place, since the mocks hold on to this very object.
  Object.assign(made, {
    sayAloud: async () => {},
    heard: [],
    left: [],
    asked: [],
    isAway: false,
    state: 'live',
  });
  [here, statuses] = [room, []];
});
afterEach(() => {
  listener.stop();
  vi.useRealTimers();
});

test('"Pause" counts, also while it is still being said aloud that it listens', async () => {
  let isSaid = () => {};
  made.sayAloud = () =>
    new Promise((resolve) => {
      isSaid = resolve;
    });
  begin();
  await pass();
  await listener.pause();
  isSaid();
  await pass();
  // While it is being said aloud there is no session to pause, so the pause is kept and told right
  // after 'announced'.
  expect(made.asked.slice(0, 3)).toEqual(['listen', 'announced', 'pause']);
  await pass(60_000);
  expect([hears('ann'), listener.status()]).toEqual([false, 'paused']);
});

test('what was said before "Pause" counts, and a pause holds without the server and without the page', async () => {
  begin();
  await pass();
  made.hear('ann', new Int16Array(16_000).fill(3000));
  made.isAway = true;
  const pausing = listener.pause();
  await pass(60_000);
  await pausing;
  expect([made.heard, hears('ben')]).toEqual([['ann'], false]);
  // Its page is loaded anew.
  begin();
  made.isAway = false;
  made.asked = [];
  // The kept pause is told before listen. The mocked listen still answers 'live', so the beat
  // after 15 seconds is what brings 'paused'.
  await pass(30_000);
  expect([made.asked.slice(0, 2), hears('cat'), listener.status()]).toEqual([
    ['pause', 'listen'],
    false,
    'paused',
  ]);
});

test('a page that goes away leaves what was just being said to the next one, and tells that nobody listens', async () => {
  begin();
  await pass();
  made.hear('ann', new Int16Array(16_000).fill(3000));
  made.asked = [];
  // No time passes after this, so the piece must be left and the last beat sent within the event
  // handler itself.
  dispatchEvent(new Event('pagehide'));
  expect([made.left, made.asked.at(-1)]).toEqual([['ann'], 'beat']);
});

test('after "Remove" nothing is heard, unless that fails and the server says that it is still there', async () => {
  begin();
  await pass();
  expect(hears('ann')).toBe(true);
  await listener.hush();
  // Long enough for two beats that answer 'live', neither of which may bring the hearing back
  // before goOn.
  await pass(40_000);
  expect(hears('ben')).toBe(false);
  listener.goOn();
  await pass();
  expect(hears('cat')).toBe(true);
});

test('what its host says in another call is not heard, from the first word on', async () => {
  begin();
  await pass();
  // No beat or look runs in between: the room is checked for each sound that comes in.
  here = null;
  expect(hears('ann')).toBe(false);
});

test('where another device of the host listens, nobody reads here that nothing is heard', async () => {
  begin();
  await pass();
  made.state = 'elsewhere';
  // The beat at 15 seconds brings 'elsewhere', which shows as 'starting' rather than 'paused'.
  await pass(20_000);
  expect([hears('ann'), listener.status()]).toEqual([false, 'starting']);
  expect(statuses).not.toContain('paused');
});

test('whoever was cut off while it was said aloud hears it again', async () => {
  const said = vi.fn(async () => {
    // A new publishSound function stands for a new connection, which the listener notices by
    // comparing the two. Only the first announcement swaps the room, so the second one holds and
    // the count ends at 2.
    if (said.mock.calls.length === 1) here = { ...room, publishSound: async () => () => {} };
  });
  made.sayAloud = said;
  begin();
  await pass();
  expect([said.mock.calls.length, hears('ann')]).toEqual([2, true]);
});
