/** Which presentation of a file this device began: opening the file again goes on with it, with the same code. */
import { keepOnDevice, readFromDevice } from '#web/foundation/device/device-storage.ts';

/** Signing out forgets them (`wipeDevice`). */
const keyOf = (fileId: string) => `varno-presentation:${fileId}`;

/** The link is told only once. */
export type Remembered = { id: string; link: string | null };

export function rememberedFor(fileId: string): Remembered | null {
  try {
    const { id, link } = Object(JSON.parse(readFromDevice(keyOf(fileId)) ?? 'null')) as Partial<Remembered>;
    return typeof id === 'string' ? { id, link: typeof link === 'string' ? link : null } : null;
  } catch {
    return null;
  }
}

export const remember = (fileId: string, remembered: Remembered | null): void =>
  keepOnDevice(keyOf(fileId), remembered && JSON.stringify(remembered));
