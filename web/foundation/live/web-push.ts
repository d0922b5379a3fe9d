/** This browser's subscription to notifications, which come also while the app is closed here. */

import { deviceLabel } from '#shared/texts/device-label.ts';
import { nativeHost, varnoDesktop } from '../host.ts';
import { readPushKey, renewSubscription } from './queries.ts';

export const canWebPush = (): boolean =>
  'serviceWorker' in navigator && 'PushManager' in window && 'Notification' in window;

export async function pushSubscription(): Promise<PushSubscription | null> {
  const worker = await navigator.serviceWorker.getRegistration('/');
  return (await worker?.pushManager.getSubscription()) ?? null;
}

/**
 * Subscribes, unless the browser has done so with this key. With another one, of a server that has lost it since, nothing
 * would ever arrive.
 */
export async function subscribeWith(
  worker: ServiceWorkerRegistration,
  publicKey: string,
): Promise<PushSubscription> {
  const key = bytesOf(publicKey);
  const known = await worker.pushManager.getSubscription();
  if (known && isSame(known.options.applicationServerKey, key)) return known;
  await known?.unsubscribe();
  return worker.pushManager.subscribe({ userVisibleOnly: true, applicationServerKey: key });
}

/** From URL-safe Base64. */
const bytesOf = (text: string): Uint8Array<ArrayBuffer> =>
  Uint8Array.from(atob(text.replaceAll('-', '+').replaceAll('_', '/')), (letter) => letter.charCodeAt(0));

/** Some browsers do not tell with which key they subscribed. */
function isSame(used: ArrayBuffer | null, key: Uint8Array): boolean {
  if (!used) return true;
  const bytes = new Uint8Array(used);
  return bytes.length === key.length && bytes.every((byte, at) => byte === key[at]);
}

/** Tells the server that this browser still wants notifications, if it was switched on for them. */
export async function renewWebPush(): Promise<boolean> {
  if (nativeHost || varnoDesktop || !canWebPush() || Notification.permission !== 'granted') return false;
  try {
    const worker = await navigator.serviceWorker.getRegistration('/');
    if (!worker || !(await worker.pushManager.getSubscription())) return false;
    const { publicKey } = await readPushKey();
    if (!publicKey) return false;
    const subscription = await subscribeWith(worker, publicKey);
    return (await renewSubscription(subscription.toJSON(), deviceLabel(navigator.userAgent))).renewed;
  } catch {
    return false;
  }
}
