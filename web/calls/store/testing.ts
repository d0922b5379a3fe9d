/** A server, other people and media that tests make up. */
import { afterEach, beforeEach, expect, vi } from 'vitest';
import type { Call, CallMember } from '#shared/records/calls.ts';
import { callStore, NO_CALL } from '#web/foundation/call-state.ts';
import type { CallMediaOptions, SoundStats } from '../media/call-media.ts';
import { calls } from './calls.ts';
import { finished } from './session.ts';

/** Every connection that the page made, the newest last. */
export const media: {
  sounds: boolean[];
  cameras: boolean[];
  /** How warm the phone was told to be. */
  heat: number[];
  isClosed: boolean;
  options: CallMediaOptions;
}[] = [];

/** What passes over it. */
export const line = { read: (): SoundStats | null => null };

/** In place of `call-media.ts`. */
export async function connectCall(options: CallMediaOptions) {
  // The same object goes into media and is changed by the methods below, so a test that holds an
  // entry sees later calls in it without asking again.
  const its = {
    sounds: [] as boolean[],
    cameras: [] as boolean[],
    heat: [] as number[],
    isClosed: false,
    options,
  };
  media.push(its);
  return {
    people: () => [],
    setMic: async (on: boolean) => void its.sounds.push(on),
    markMic: () => {},
    setCamera: async (on: boolean) => void its.cameras.push(on),
    setSharp: async () => {},
    setHeatStep: async (step: number) => void its.heat.push(step),
    setScreenShare: async () => {},
    sendData: () => {},
    // Looks up line.read at each reading, so a test can replace it after the connection was made.
    soundStats: async () => line.read(),
    videoFacts: async () => null,
    revive: async () => {},
    close: () => {
      its.isClosed = true;
    },
  };
}

/**
 * Gives ids in the form of a UUID, told apart by their first block: me begins with 11111111, ann
 * with 22222222 and ben with 33333333.
 */
export const [me, ann, ben] = ['1', '2', '3'].map(
  (digit) => `${digit.repeat(8)}-0000-4000-8000-000000000000`,
) as [string, string, string];
/**
 * Only the first letter counts: "first" begins with f, character code 66 in hexadecimal, and gives
 * 66666666-0000-4000-8000-000000000001. Two calls in one test therefore need names with different
 * first letters, or answer cannot tell them apart.
 */
export const idOf = (name: string) =>
  `${name.charCodeAt(0).toString(16).repeat(4)}-0000-4000-8000-000000000001`;
export const keyOf = (name: string) => name.charAt(0).repeat(43);

export const server = {
  /** What it knows, by the names of the calls. */
  known: {} as Record<string, Partial<Call>>,
  asked: [] as string[],
  isDown: false,
  /** A LiveKit server, which takes phones besides their pages. */
  hasLiveKit: false,
};

/**
 * What a test puts into server.known under the name is spread last and wins over the defaults,
 * here a call that Ann began and that still rings for me.
 */
export function callOf(name: string): Call {
  const people: CallMember[] = [
    { membershipId: ann, name: 'Ann', state: 'joined', held: false },
    { membershipId: me, name: 'Me', state: 'ringing', held: false },
  ];
  return {
    id: idOf(name),
    orgId: ben,
    title: name,
    conversationId: ann,
    callOnly: false,
    identity: me,
    startedBy: { membershipId: ann, name: 'Ann' },
    addedBy: null,
    startedAt: '2027-01-01T10:00:00.000Z',
    answeredAt: null,
    endedAt: null,
    reason: null,
    mergedInto: null,
    people,
    presenting: null,
    live: null,
    liveAvailable: true,
    minutesLeft: null,
    aloneSince: null,
    changes: 1,
    ...server.known[name],
  };
}

export async function answer(address: string, { method = 'GET' }: RequestInit = {}): Promise<Response> {
  // An address names its call by id or, under api/c, by key. Both are made from the name, so they
  // can be made again here and compared.
  const name = Object.keys(server.known).find(
    (one) => address.includes(idOf(one)) || address.includes(keyOf(one)),
  );
  // Shortens the address to the name and what follows the id, so a POST to the join address of the
  // first call is kept as "POST first/join". It is written down before the failures below, so a
  // request that fails is in the list too.
  server.asked.push(`${method} ${address.replace(/^.*(?:calls\/[^/]*|api\/c\/[^/]*)/, name ?? '')}`);
  // fetch rejects with a TypeError when the network fails, whereas an error status would still be
  // an answer.
  if (server.isDown) throw new TypeError('no network');
  if (!name) return new Response(null, { status: 404 });
  if (address.endsWith('/present')) {
    const presenting = { by: me, kind: 'screen' };
    return Response.json({ status: 'ready', presenting, changes: 6 });
  }
  const joins = address.endsWith('/join');
  // These answer with the whole call. Only a join also gets live and deviceKey, and the token in
  // live is the key by which later requests find the same call.
  if (joins || address.endsWith('/merge') || method === 'GET') {
    // Without LiveKit this is false, and spreading false adds no field.
    const sound = server.hasLiveKit && { audioToken: 'sound' };
    const live = { url: '/api/c', token: keyOf(name), ...sound };
    return Response.json({ ...callOf(name), ...(joins && { live, deviceKey: keyOf(name) }) });
  }
  return new Response(null, { status: 204 });
}

/**
 * Lets waiting promises run on and moves the fake clock by 10 ms, far less than the 5000 ms
 * between two sound readings.
 */
export const settle = () => vi.advanceTimersByTimeAsync(10);
export const hear = async (name: string, action: 'ring' | 'stop' | 'changed') => {
  calls.handleEvent({ type: 'call', callId: idOf(name), action, conversationId: ann });
  await settle();
};
export const accept = async (name: string) => {
  await hear(name, 'ring');
  await calls.accept(idOf(name));
  await settle();
};
export const shown = () => {
  const { phase, call, waiting, parked } = callStore.get();
  return [phase, call?.title, waiting?.title, parked?.title];
};

/** Each test begins without a call, and leaves none. */
export function withoutCalls(): void {
  beforeEach(() => {
    vi.useFakeTimers();
    vi.stubGlobal('fetch', vi.fn(answer));
    // Fills the existing object instead of replacing it, because answer and the tests hold the
    // same one.
    Object.assign(server, {
      known: { first: {}, second: {}, third: {} },
      asked: [],
      isDown: false,
      hasLiveKit: false,
    });
    media.length = 0;
    line.read = () => null;
    finished.clear();
    localStorage.clear();
    callStore.set(NO_CALL);
  });
  afterEach(async () => {
    calls.leave();
    callStore.set(NO_CALL);
    await settle();
    // Has to be counted before the real timers come back. An interval that was not cleared when
    // the call was left makes the test fail here.
    expect(vi.getTimerCount(), 'a timer is left after the call').toBe(0);
    vi.useRealTimers();
  });
}
