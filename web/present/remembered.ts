/** Which presentation of a file this device began: opening the file again goes on with it, with the same code. */

import { keepOnDevice, readFromDevice } from '#web/foundation/device/device-storage.ts';
import { keptRecord } from '#web/foundation/device/kept-json.ts';

/** Signing out forgets them (`wipeDevice`). */
const keyOf = (fileId: string) => `varno-presentation:${fileId}`;

/** The link is told only once. */
export type Remembered = { id: string; link: string | null };

export function rememberedFor(fileId: string): Remembered | null {
  const { id, link } = keptRecord<Remembered>(readFromDevice(keyOf(fileId)));
  return typeof id === 'string' ? { id, link: typeof link === 'string' ? link : null } : null;
}

export const remember = (fileId: string, remembered: Remembered | null): void =>
  keepOnDevice(keyOf(fileId), remembered && JSON.stringify(remembered));
