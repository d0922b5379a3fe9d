/** What the person chose for their calls on this device. */
import { keepOnDevice, PERSONAL, readFromDevice } from '#web/foundation/device/device-storage.ts';
import { parseQuality, storedSharp } from '../media/video-quality.ts';

const key = (name: 'camera' | 'mic' | 'blur' | 'quality' | 'sharp') => `varno.call.${name}`;

export const readChoice = (name: Parameters<typeof key>[0]): string | undefined =>
  readFromDevice(key(name)) ?? undefined;

export const keepChoice = (name: Parameters<typeof key>[0], value: string | null): void =>
  keepOnDevice(key(name), value);

export const chosenQuality = () => parseQuality(readChoice('quality') ?? null) ?? 'standard';
export const chosenSharp = (phone: boolean) => storedSharp(phone, readChoice('sharp') ?? null);

/** The calls in which the person is muted. Whoever comes back to one, also after a reload, still is. */
const MUTED = `${PERSONAL}call-muted`;
const MOST_MUTED = 5;

const mutedCalls = () => (readFromDevice(MUTED) ?? '').split(' ').filter(Boolean);

export const isMutedIn = (callId: string): boolean => mutedCalls().includes(callId);

export function keepMuted(callId: string, isMuted: boolean): void {
  const others = mutedCalls().filter((id) => id !== callId);
  const muted = isMuted ? [...others, callId].slice(-MOST_MUTED) : others;
  keepOnDevice(MUTED, muted.join(' ') || null);
}
