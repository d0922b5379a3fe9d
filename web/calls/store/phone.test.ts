/*
 * Plays the phone around the page and checks that calls stay in step with it both ways: what the
 * page does reaches the phone, and what the phone reports changes callStore. The pretend phone
 * notes what it is told in `told`, while testing.ts lends the server, the media connections and a
 * summary of the state. beforeEach empties `told` and puts an Android phone in place, and a test
 * for iOS swaps it before its call begins. Tests move the time on by hand, past the 1500 ms delays
 * in phone.ts and ringing.ts.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { callStore } from '#web/foundation/call-state.ts';
import type { PhoneCalls, ThermalState } from '#web/foundation/host/phone-calls.ts';
import { pretendPhone } from '#web/foundation/host/testing.ts';
import { calls } from './calls.ts';
import { accept, hear, idOf, media, server, settle, shown, withoutCalls } from './testing.ts';

vi.mock('../media/call-media.ts', () => import('./testing.ts'));
withoutCalls();

/** What the phone was told, in order. */
let told: string[];
/**
 * Holds the listener that the store hands to onThermal, so calling it before that has happened
 * throws. The heat test accepts a call first.
 */
let warm: (change: { state: ThermalState }) => void;

function phoneWith(platform: 'ios' | 'android'): void {
  const isIphone = platform === 'ios';
  const note =
    (name: string) =>
    async (said: unknown): Promise<void> => {
      // Only a boolean is written down with its value: `held true`, but plain `started` for an
      // object of facts.
      told.push(typeof said === 'boolean' ? `${name} ${said}` : name);
    };
  const phone: Partial<PhoneCalls> = {
    nativeAudio: isIphone,
    started: note('started'),
    connected: note('connected'),
    ended: note('ended'),
    setHeld: (on) => note('held')(on),
    setSpeaker: (on) => note('speaker')(on),
    ...(isIphone ? { setMic: note('mic'), ringback: note('ringback') } : { micState: note('mic') }),
    thermal: async () => 'nominal',
    onThermal: (listener) => {
      warm = listener;
      return () => {};
    },
    power: async () => {
      throw new Error('This phone does not tell.');
    },
    audioOutput: async () => ({ kind: 'earpiece', name: '', picker: true, choices: [] }),
  };
  pretendPhone({ platform, calls: phone });
}
beforeEach(() => {
  told = [];
  phoneWith('android');
});
/** What the phone is told a moment later. */
const rest = () => vi.advanceTimersByTimeAsync(1600);

test('a call that is answered on the phone’s own screen is one here, and what ends there is not told back', async () => {
  await hear('first', 'ring');
  void hear('first', 'stop');
  await calls.nativeAnswer(idOf('first'));
  // These 1600 ms outlast the 1500 ms that stopRinging waits, and its late check finds the call no
  // longer incoming.
  await rest();
  expect(shown()).toEqual(['live', 'first', undefined, undefined]);
  expect(told.filter((one) => !one.startsWith('speaker'))).toEqual(['started', 'connected', 'mic true']);
  expect(callStore.get()).toMatchObject({ speakerOn: false, output: { kind: 'earpiece' } });

  await calls.setCamera(true);
  expect(callStore.get()).toMatchObject({ cameraOn: true, speakerOn: true });
  told = [];
  calls.nativeEnded(idOf('first'), false);
  await settle();
  expect([callStore.get().phase, told, server.asked.at(-1)]).toEqual(['idle', [], 'POST first/leave']);
});

test('a call that stops ringing on a phone may have been answered there', async () => {
  await hear('first', 'ring');
  await hear('first', 'stop');
  expect(callStore.get().phase).toBe('incoming');
  // stopRinging waits 1500 ms where there is a nativeHost, so the call turns into a missed one
  // only here. It ends with phoneKnows, and the phone is told nothing.
  await rest();
  expect([callStore.get().endedReason, told]).toEqual(['missed', []]);
});

test('the phone puts calls on hold, takes them back and changes them', async () => {
  await accept('first');
  await calls.nativeHeld(idOf('first'), true);
  expect([shown()[3], told.includes('held true')]).toEqual(['first', false]);
  await accept('second');
  await calls.nativeHeld(idOf('second'), true);
  await settle();
  // Holding the second call swaps the two: the first is live again and the second takes its place
  // on hold.
  expect(shown()).toEqual(['live', 'first', undefined, 'second']);
  calls.nativeEnded(idOf('second'), false);
  expect([shown()[3], told.filter((one) => one === 'ended')]).toEqual([undefined, []]);
  // Nobody goes on waiting for them there.
  expect(server.asked.at(-1)).toBe('POST second/leave');
  await rest();
});

test('where the phone carries the sound, the page sends none', async () => {
  phoneWith('ios');
  server.hasLiveKit = true;
  await accept('first');
  expect(media[0]?.options.nativeAudio).toBe(true);
  await calls.nativeMicChanged(false);
  expect([callStore.get().micOn, media[0]?.sounds]).toEqual([false, []]);
  await calls.setMic(true);
  expect(told.at(-1)).toBe('mic true');
  // The phone shows a second call itself.
  await hear('second', 'ring');
  // ring returns early during a call whose sound the phone carries, so no second call waits here.
  expect(shown()[2]).toBeUndefined();
  await rest();
});

test('a phone that walks out of its network comes back to the call, and to what it presents', async () => {
  await accept('first');
  await calls.presentBoard(idOf('board'));
  server.isDown = true;
  media[0]?.options.onLost('lost');
  await vi.advanceTimersByTimeAsync(500);
  server.isDown = false;
  await vi.advanceTimersByTimeAsync(2000);
  expect([callStore.get().phase, media.length]).toEqual(['live', 2]);
  // An empty object matches any object but neither null nor undefined, so both must be there after
  // the new connection.
  expect(callStore.get().call).toMatchObject({ presenting: {}, live: {} });
  await rest();
});

test('too much heat pauses the camera at once, and it comes back a step a minute', async () => {
  await accept('first');
  await calls.setCamera(true);
  warm({ state: 'critical' });
  await settle();
  expect(callStore.get()).toMatchObject({
    cameraOn: false,
    notice: expect.stringMatching(/^Your phone is too hot, so video is paused\./),
  });
  await calls.setCamera(true);
  expect(callStore.get().cameraOn).toBe(false);
  warm({ state: 'nominal' });
  await vi.advanceTimersByTimeAsync(59_000);
  expect(callStore.get().cameraOn).toBe(false);
  await vi.advanceTimersByTimeAsync(31_000);
  expect(callStore.get()).toMatchObject({
    cameraOn: true,
    notice: 'Your phone has cooled down, so your video is back.',
  });
  // Critical heat goes straight to step 3, and cooling takes a minute a step: the camera is off at
  // 59 s and back with step 2 by 90 s. Another 120 s bring steps 1 and 0.
  expect(media[0]?.heat).toEqual([3, 2]);
  await vi.advanceTimersByTimeAsync(120_000);
  expect(media[0]?.heat).toEqual([3, 2, 1, 0]);

  // Whoever does not want to be seen any more stays unseen.
  warm({ state: 'critical' });
  // Turning it off in the heat also takes back the wish to be seen, so 120 s of cooling do not
  // return it, though 90 s did above.
  await calls.setCamera(false);
  warm({ state: 'nominal' });
  await vi.advanceTimersByTimeAsync(120_000);
  expect(callStore.get().cameraOn).toBe(false);
});
