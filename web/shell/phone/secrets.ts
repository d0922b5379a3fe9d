/** The phone's safe place for what nobody else may read. It stays on this phone, and opens only while that is unlocked. */
import { KeychainAccess, SecureStorage } from '@aparajita/capacitor-secure-storage';

/** As it was kept; null when there is nothing. Fails while the phone is locked. */
export const readSecret = (key: string): Promise<unknown> => SecureStorage.get(key, false, false);

export const keepSecret = (key: string, secret: string): Promise<void> =>
  SecureStorage.set(key, secret, false, false, KeychainAccess.whenUnlockedThisDeviceOnly);

export const forgetSecret = (key: string): Promise<unknown> => SecureStorage.remove(key, false);
