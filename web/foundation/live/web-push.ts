import { nativeHost, varnoDesktop } from '../host.ts';
import { deviceLabel } from './device-label.ts';
import { renewSubscription } from './queries.ts';

/** Tells the server that this browser still wants notifications, if it was switched on for them. */
export async function renewWebPush(): Promise<boolean> {
  if (nativeHost || varnoDesktop) return false;
  const canPush = 'serviceWorker' in navigator && 'PushManager' in window && 'Notification' in window;
  if (!canPush || Notification.permission !== 'granted') return false;
  try {
    const worker = await navigator.serviceWorker.getRegistration('/');
    const subscription = await worker?.pushManager.getSubscription();
    if (!subscription) return false;
    return (await renewSubscription(subscription.toJSON(), deviceLabel())).renewed;
  } catch {
    return false;
  }
}
