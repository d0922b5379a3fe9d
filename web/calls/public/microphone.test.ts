/*
 * Holds publishing open to look at the time between capturing a microphone and finishing its
 * start. Muting in that gap must disable the track at once, and closing must stop it.
 */
import { expect, test, vi } from 'vitest';
import { createMicrophone } from './microphone.ts';

test('whoever mutes themselves or leaves while their microphone still starts is not heard', async () => {
  const track = Object.assign(new EventTarget(), { enabled: true, stop: vi.fn() });
  const getUserMedia = async () => ({ getTracks: () => [track] });
  vi.stubGlobal('navigator', { mediaDevices: { getUserMedia } });
  const published = Promise.withResolvers<void>();
  const publish = vi.fn(() => published.promise);
  const room = { publish, replace: async () => {}, turn: async () => {} };
  const microphone = createMicrophone(room, { deviceId: undefined, onChange: () => {} });

  const turning = microphone.turn(true);
  await vi.waitFor(() => expect(publish).toHaveBeenCalled());
  expect(track.enabled).toBe(true);
  await microphone.turn(false);
  expect(track.enabled).toBe(false);
  microphone.close();
  expect(track.stop).toHaveBeenCalled();
  // Publishing ends only after the close, so the first `turn` has to finish without a track.
  published.resolve();
  await turning;
  vi.unstubAllGlobals();
});
