import { wipeHomeCache } from './home-cache.ts';
import { wipeUnsent } from './unsent.ts';

/** Forgets what the device keeps of a person's work. Each way of signing out does this. */
export function wipeDevice(): void {
  wipeHomeCache();
  wipeUnsent();
}
