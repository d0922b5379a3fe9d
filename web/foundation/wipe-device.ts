import { keepOnDevice, keysOnDevice, PERSONAL } from './device-storage.ts';
import { wipeHomeCache } from './home-cache.ts';
import { wipeUnsent } from './unsent.ts';

/** Forgets what the device keeps of a person's work. Each way of signing out does this. */
export function wipeDevice(): void {
  wipeHomeCache();
  wipeUnsent();
  for (const key of keysOnDevice()) if (key.startsWith(PERSONAL)) keepOnDevice(key, null);
}
