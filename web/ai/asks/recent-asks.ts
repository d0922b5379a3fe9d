/** What a person asked for last, on this device. */
import { keepOnDevice, readFromDevice } from '#web/foundation/device/device-storage.ts';

const MOST = 6;
const keyOf = (membershipId: string) => `halvo-qimo-recent:${membershipId}`;

export function loadRecentAsks(membershipId: string): string[] {
  try {
    const kept: unknown = JSON.parse(readFromDevice(keyOf(membershipId)) ?? '[]');
    return Array.isArray(kept) ? kept.filter((ask) => typeof ask === 'string').slice(0, MOST) : [];
  } catch {
    return [];
  }
}

/** Newest first, each once. */
export function rememberAsk(membershipId: string, text: string): string[] {
  const others = loadRecentAsks(membershipId).filter((ask) => ask.toLowerCase() !== text.toLowerCase());
  const asks = [text, ...others].slice(0, MOST);
  keepOnDevice(keyOf(membershipId), JSON.stringify(asks));
  return asks;
}

export const clearRecentAsks = (membershipId: string): void => keepOnDevice(keyOf(membershipId), null);
