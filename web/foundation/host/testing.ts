import { onTestFinished } from 'vitest';
import { setNativeHost } from '../host.ts';
import type { PhoneCalls } from './phone-calls.ts';
import type { NativeHost } from './phone-host.ts';

type Offers = Partial<Omit<NativeHost, 'calls'>> & { calls?: Partial<PhoneCalls> };

/** Until the test ends the page stands on a phone that offers no more than this. */
export function pretendPhone(offers: Offers): void {
  setNativeHost(offers as NativeHost);
  onTestFinished(() => setNativeHost(null as unknown as NativeHost));
}
