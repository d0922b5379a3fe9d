/**
 * Whether other windows of this browser hold what would be lost with them. Each tells with a lock, which the browser frees with the
 * page: nobody waits for an answer of one that stands still. Browsers without locks cannot tell.
 */
import { newClientKey } from '../client-key.ts';

const PREFIX = 'varno.at-stake.';
const ofThisPage = PREFIX + newClientKey();
let letGo: (() => void) | undefined;

export function tellOtherWindows(isAnythingAtStake: boolean): void {
  if (isAnythingAtStake === (letGo !== undefined)) return;
  letGo?.();
  letGo = undefined;
  if (!isAnythingAtStake) return;
  const { promise, resolve } = Promise.withResolvers<void>();
  letGo = resolve;
  navigator.locks?.request(ofThisPage, () => promise).catch(() => {});
}

export async function isAnythingAtStakeElsewhere(): Promise<boolean> {
  const { held = [] } = (await navigator.locks?.query().catch(() => null)) ?? {};
  return held.some(({ name = '' }) => name.startsWith(PREFIX) && name !== ofThisPage);
}
