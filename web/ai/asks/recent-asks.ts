/** What a person asked for last, on this device. */

import { keepOnDevice, readFromDevice } from '#web/foundation/device/device-storage.ts';
import { keptTexts } from '#web/foundation/device/kept-json.ts';

/**
 * Applied both on reading and on writing, so a longer list that is already stored is cut down too.
 */
const MOST = 6;
const keyOf = (membershipId: string) => `halvo-qimo-recent:${membershipId}`;

export const loadRecentAsks = (membershipId: string): string[] =>
  keptTexts(readFromDevice(keyOf(membershipId))).slice(0, MOST);

/** Newest first, each once. */
export function rememberAsk(membershipId: string, text: string): string[] {
  // Case is ignored and the new spelling wins: after "late orders", asking "Late Orders" leaves
  // only the latter, at the front.
  const others = loadRecentAsks(membershipId).filter((ask) => ask.toLowerCase() !== text.toLowerCase());
  const asks = [text, ...others].slice(0, MOST);
  keepOnDevice(keyOf(membershipId), JSON.stringify(asks));
  return asks;
}

export const clearRecentAsks = (membershipId: string): void => keepOnDevice(keyOf(membershipId), null);
