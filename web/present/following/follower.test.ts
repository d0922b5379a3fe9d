/*
 * Runs the follower against a fake room, a fake fetch and a fake clock, so that each test decides
 * what arrives and when. Connecting hands the follower's own callbacks to events, through which a
 * test speaks as the room, while the room's mocks answer what the follower asks. Time moves only
 * through pass, and the expectations read the following store.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { PresentationJoin } from '#shared/records/presentations.ts';
import type { PresentationState } from '#shared/vocabulary/presentation-model.ts';
import type { LiveRoomOptions } from '../live/live-room.ts';

/** The room as the presenter and the server make it. */
let events: LiveRoomOptions;
const room = {
  hearsPresenter: vi.fn<() => boolean | null>(),
  canSpeak: vi.fn<() => boolean>(),
  canPlayAudio: () => true,
  setHand: vi.fn<(on: boolean) => Promise<void>>(async () => {}),
  setMic: vi.fn<(on: boolean) => Promise<void>>(),
  // Says on throughout, so a micIsOn of false in a test cannot have come from here.
  micOn: () => true,
  close: vi.fn<() => void>(),
};
// vitest lifts this above the imports. That is harmless for room and events, as they are touched
// only when connectLive is called, long after both exist.
vi.mock('../live/live-room.ts', () => ({
  connectLive: async (options: LiveRoomOptions) => {
    events = options;
    return room;
  },
}));

const server = vi.fn<(address: string, request: RequestInit) => Promise<Response>>();
const stateAt = (slide: number): PresentationState => ({ slide, black: false, marks: {} });
/**
 * The etag carries the slide's number, so a later request shows which answer the follower had
 * last.
 */
const answer = (slide: number) =>
  new Response(JSON.stringify(stateAt(slide)), { headers: { etag: `"${slide}"` } });
/**
 * The async variant also lets promises settle between timers. Even pass(0) is therefore enough for
 * the connecting to finish.
 */
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('fetch', server);
  // A new Response for each call, because a body can be read only once.
  server.mockReset().mockImplementation(async () => answer(0));
  room.hearsPresenter.mockReset().mockReturnValue(true);
  room.canSpeak.mockReset().mockReturnValue(false);
  // Cleared and not reset: only the recorded calls have to go, and the implementation given above
  // is still needed.
  room.setHand.mockClear();
  room.close.mockClear();
});
let stop = () => {};
afterEach(() => {
  // Stopped first, while the fake clock and the fake fetch are still in place, so that nothing of
  // one test runs on into the next.
  stop();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

async function follow(live: PresentationJoin['live']) {
  const { createFollower } = await import('./follower.ts');
  const join = {
    title: 'Plan',
    fileUrl: '/file',
    stateUrl: '/state',
    state: stateAt(0),
    ...(live && { live }),
  };
  // Imported within the function, and started like the screen does it. Without live the key is
  // left out of join altogether, which is how a presentation without a room looks.
  const follower = createFollower(join);
  stop = follower.start();
  await pass(0);
  return { ...follower, now: follower.following.get };
}
const inRoom = { url: '/room', token: 'place' };

test('without a room the slides come every two seconds, until there is no presentation', async () => {
  const { now } = await follow(undefined);
  expect(now()).toMatchObject({ room: null, sound: 'none' });
  server.mockResolvedValueOnce(answer(1));
  await pass(1999);
  expect(server).not.toHaveBeenCalled();
  await pass(1);
  expect(now().state.slide).toBe(1);
  server
    .mockResolvedValueOnce(new Response(null, { status: 304 }))
    .mockRejectedValueOnce(new Error('offline'));
  // Two rounds: the 304 and then the failure. Neither changes the slide or ends anything.
  await pass(4000);
  expect(server.mock.calls[1]?.[1].headers).toEqual({ 'if-none-match': '"1"' });
  expect(now()).toMatchObject({ state: stateAt(1), over: null });
  server.mockResolvedValue(new Response(null, { status: 404 }));
  // Time for two more rounds, but the 404 ends the asking after one: 1 + 2 + 1 makes the four
  // calls below.
  await pass(4000);
  expect(now().over).toBe('ended');
  expect(server).toHaveBeenCalledTimes(4);
});

test('what comes through the room counts more than a late answer, and ends the asking', async () => {
  const { now } = await follow(inRoom);
  const late = Promise.withResolvers<Response>();
  server.mockReturnValueOnce(late.promise);
  await pass(2000);
  // The request of the second second is still open here. Its answer, slide 1, has to be dropped,
  // and with the room proven to work no other request follows in 20 seconds.
  events.onMessage({ t: 'state', state: stateAt(2) });
  late.resolve(answer(1));
  await pass(20_000);
  expect(now().state.slide).toBe(2);
  expect(server).toHaveBeenCalledTimes(1);

  // The way to the presenter breaks, and nobody tells.
  room.hearsPresenter.mockReturnValue(false);
  server.mockResolvedValue(answer(3));
  await pass(2000);
  expect(now().state.slide).toBe(3);
});

test('no older slide comes back while the server does not know yet what was just said', async () => {
  const { now } = await follow(inRoom);
  await pass(1900);
  events.onMessage({ t: 'slide', slide: 1 });
  // The round at 2000 ms falls just 100 ms after the message, when the server would still say
  // slide 0. One round later its word counts again.
  await pass(100);
  expect(now().state.slide).toBe(1);
  server.mockResolvedValue(answer(2));
  await pass(2000);
  expect(now().state.slide).toBe(2);
});

test('a presenter who is away is missed after eight seconds; one who cannot be heard is not', async () => {
  const { now } = await follow(inRoom);
  room.hearsPresenter.mockReturnValue(null);
  const left = Date.now();
  events.onPresenter?.(false);
  await pass(7000);
  // Back after 7 of the 8 seconds, which has to call off the waiting: otherwise the presenter
  // would be missed one second later.
  events.onPresenter?.(true);
  await pass(7000);
  expect(now().missedSince).toBeNull();
  events.onPresenter?.(false);
  await pass(8000);
  // Counts from the moment they went, 7000 + 7000 ms after left, and not from when the eight
  // seconds were over.
  expect(now().missedSince).toBe(left + 14_000);
  await pass(10_000);
  expect(now().missedSince).not.toBeNull();
  // Only their own way to the room is lost, and they go on.
  server.mockImplementation(async () => answer(1));
  // A new slide from the server shows that somebody is still presenting, so the presenter is no
  // longer missed. The room is kept, and only its sound counts as stopped.
  await pass(2000);
  expect(now()).toMatchObject({ missedSince: null, sound: 'stopped', state: stateAt(1), room });
  events.onPresenter?.(true);
  expect(now().sound).toBe('live');

  room.hearsPresenter.mockReturnValue(false);
  events.onPresenter?.(false);
  await pass(40_000);
  expect(now()).toMatchObject({ missedSince: null, room });
  // After 40 seconds the room is still held, and by 56 it has been given up. Sound then is "none",
  // no longer "stopped".
  await pass(16_000);
  expect(now()).toMatchObject({ missedSince: null, room: null, sound: 'none' });
  expect(room.close).toHaveBeenCalledTimes(1);
});

test('whoever follows reads that a line is broken, and that it is back', async () => {
  const { now } = await follow(inRoom);
  events.onMessage({ t: 'state', state: stateAt(1) });
  room.hearsPresenter.mockReturnValue(false);
  server.mockRejectedValue(new TypeError('no network'));
  await pass(2000);
  expect(now().cutOff).toBe('here');
  // The server can be reached but reports the presenter as silent, so the break is on the other
  // side: "there" and not "here".
  const silent = { status: 304, headers: { 'x-varno-presenter': 'silent' } };
  server.mockImplementation(async () => new Response(null, silent));
  await pass(2000);
  expect(now().cutOff).toBe('there');
  room.hearsPresenter.mockReturnValue(true);
  events.onMessage({ t: 'state', state: stateAt(2) });
  await pass(2000);
  expect(now()).toMatchObject({ cutOff: null, toast: 'The connection is back.' });
});

test('who comes while everyone may speak is told; who may not any more has their hand taken down', async () => {
  room.canSpeak.mockReturnValue(true);
  const { now, turnHand, turnMic } = await follow(inRoom);
  expect(now()).toMatchObject({ canSpeak: true, mayNowSpeak: true });
  await pass(5000);
  expect(now().mayNowSpeak).toBe(false);
  await turnHand();
  // Fails once only. The hand stays up through the failure, and the second try succeeds and clears
  // the message.
  room.setMic.mockRejectedValueOnce(new Error('not allowed'));
  await turnMic();
  expect(now()).toMatchObject({ handIsUp: true, micIsOn: false });
  expect(now().toast).toContain('could not be turned on');
  await turnMic();
  expect(now()).toMatchObject({ micIsOn: true, toast: null });
  events.onCanSpeak?.(false);
  expect(now()).toMatchObject({ canSpeak: false, micIsOn: false, handIsUp: false });
  expect(now().toast).toBe('The presenter has turned your microphone off.');
  expect(room.setHand).toHaveBeenLastCalledWith(false);
  // Told again with the microphone already off, the follower does not repeat the message but takes
  // it away.
  events.onCanSpeak?.(false);
  expect(now().toast).toBeNull();
});

test('once the room is lost the slides go on without it', async () => {
  const { now, openChat } = await follow(inRoom);
  events.onMessage({ t: 'state', state: stateAt(1) });
  openChat(true);
  // The chat lives in the room and closes with it, while the last slide stays until the server is
  // asked two seconds later.
  events.onLost('lost');
  expect(now()).toMatchObject({ room: null, chatIsOpen: false, sound: 'stopped', state: stateAt(1) });
  server.mockResolvedValue(answer(2));
  await pass(2000);
  expect(now().state.slide).toBe(2);
  // Nothing that still comes from there counts.
  events.onMessage({ t: 'slide', slide: 0 });
  expect(now().state.slide).toBe(2);
});
