/*
 * Joins the three things on which web push depends: the browser's permission, its push
 * subscription and the server's record of that subscription. Enabling goes through them in that
 * order, disabling removes the record and then the subscription, and both end by reading the state
 * afresh.
 */
import { useCallback, useEffect, useState } from 'react';
import { deviceLabel } from '#shared/texts/device-label.ts';
import { canWebPush, pushSubscription, subscribeWith } from '#web/foundation/live/web-push.ts';
import { UserError } from '#web/foundation/ui/errors.ts';
import { translate } from '#web/foundation/words.ts';
import { putSubscription, refreshPushDevices, removeSubscription, useWebPushSetup } from '../queries.ts';

/** What shows notifications while the app is closed; it never touches the page's requests. */
export async function registerPushWorker(): Promise<ServiceWorkerRegistration> {
  // An existing registration for the root is reused, so repeated calls do not register the worker
  // again.
  const { serviceWorker } = navigator;
  return (
    (await serviceWorker.getRegistration('/')) ?? (await serviceWorker.register('/sw.js', { scope: '/' }))
  );
}

/** Notifications of this browser. */
export function useWebPush() {
  const { data, isPending } = useWebPushSetup();
  const publicKey = data?.publicKey;
  const [permission, setPermission] = useState<NotificationPermission | 'unsupported'>(() =>
    canWebPush() ? Notification.permission : 'unsupported',
  );
  /** Null until that is known. */
  const [on, setOn] = useState<boolean | null>(null);

  const check = useCallback(async () => {
    // A subscription that cannot be read counts as off, so the state never stays null because of a
    // failure.
    setOn(canWebPush() && (await pushSubscription().catch(() => null)) !== null);
  }, []);
  useEffect(() => void check(), [check]);

  /** Answers false when the person does not want it after all. */
  const enable = async (): Promise<boolean> => {
    if (!publicKey) {
      throw new UserError(translate('Browser notifications are not available on this server yet.'));
    }
    // Where the person has already decided, this resolves with that decision and no prompt
    // appears.
    const answer = await Notification.requestPermission();
    setPermission(answer);
    if (answer !== 'granted') return false;
    const subscription = await subscribe(publicKey);
    // The server hears of the subscription only once the browser has made it; if this fails,
    // enable rejects and the state is not checked again.
    await putSubscription(subscription.toJSON(), deviceLabel(navigator.userAgent));
    await Promise.all([check(), refreshPushDevices()]);
    return true;
  };

  const disable = async (): Promise<void> => {
    const subscription = await pushSubscription();
    if (subscription) {
      // A failure at the server is passed over so that the browser still unsubscribes.
      await removeSubscription(subscription.endpoint).catch(() => {});
      await subscription.unsubscribe();
    }
    await Promise.all([check(), refreshPushDevices()]);
  };

  return {
    available: canWebPush() && publicKey !== undefined,
    serverReady: !isPending,
    permission,
    on,
    enable,
    disable,
  };
}

async function subscribe(publicKey: string): Promise<PushSubscription> {
  try {
    await registerPushWorker();
    // Waits for an active worker, since registering resolves before the worker is active and
    // subscribing needs one.
    return await subscribeWith(await navigator.serviceWorker.ready, publicKey);
  } catch {
    throw new UserError(
      translate(
        'This browser could not reach its notification service just now. Try again in a minute, or use another browser.',
      ),
    );
  }
}
