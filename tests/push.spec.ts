/** Notifications of the browser, through the real push worker. */
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import type { PushPayload } from '#shared/records/live-events.ts';
import type { WebPush } from '#shared/rules/push.ts';
import { expect, test } from './support/test.ts';

/** What the test uses inside of the worker, where Playwright runs it. */
type Worker = {
  registration: ServiceWorkerRegistration;
  dispatchEvent: (event: Event) => boolean;
  /**
   * Lets the test make a click event itself, as a notification of the system is outside what
   * Playwright can press.
   */
  NotificationEvent: new (type: string, about: { notification: Notification }) => Event;
};

test('a hidden page’s browser tells who wrote, and a click shows the message without loading the page anew', async ({
  team,
  server,
}) => {
  const [ann, ben] = [await team.join('Ann'), await team.join('Ben')];
  const { page, api } = ann;
  const direct = makeConversation([ann, ben], { kind: 'direct' });
  // Granted beforehand for the server's origin, so no permission prompt can hold the test up.
  await page.context().grantPermissions(['notifications'], { origin: server.address });
  const devtools = await page.context().newCDPSession(page);
  // The browser's id for the registration is needed to deliver a push to it. The listener stands
  // before the domain is enabled, so no update is missed, and an update with an empty list is
  // passed over. Later updates change nothing, as a promise settles once.
  const registered = new Promise<string>((resolve) => {
    devtools.on('ServiceWorker.workerRegistrationUpdated', ({ registrations }) => {
      const [found] = registrations;
      if (found) resolve(found.registrationId);
    });
  });
  await devtools.send('ServiceWorker.enable');
  await page.goto('/app/inbox');
  // The waiting begins before the worker is registered and is not awaited yet; otherwise the event
  // could be over before anyone listens.
  const started = page.context().waitForEvent('serviceworker');
  await page.evaluate(async () => {
    await navigator.serviceWorker.register('/sw.js', { scope: '/' });
    await navigator.serviceWorker.ready;
  });
  const worker = await started;

  // The subscription comes from the server's own push address and not from the browser, so the
  // test can fetch there what was sent.
  const subscription = (await (
    await api.post('/api/push-service/browsers')
  ).json()) as WebPush['subscription'];
  await api.put('/api/v1/push/web', { data: { subscription, label: 'Chrome on Linux' } });
  await page.waitForTimeout(0);
  await ben.api.post(`/api/v1/chat/conversations/${direct}/messages`, {
    data: { text: 'The boiler has come', clientKey: crypto.randomUUID() },
  });
  // She was at work a moment ago, and has a minute to read it there.
  server.moveClock(61_000);
  // The last part of the endpoint names this browser: an endpoint that ends in /abc is read at
  // /api/push-service/browsers/abc.
  const address = `/api/push-service/browsers/${subscription.endpoint.split('/').at(-1)}`;
  let push: PushPayload | undefined;
  // Until something was sent the list is empty, push stays undefined, and the failed expectation
  // causes another try.
  await expect(async () => {
    const { data } = (await (await api.get(address)).json()) as { data: PushPayload[] };
    push = data.at(0);
    expect(push).toBeTruthy();
  }).toPass();
  // Hands the payload that the server really made to the worker, so that both halves are tested
  // together.
  await devtools.send('ServiceWorker.deliverPushMessage', {
    origin: `${server.address}/`,
    registrationId: await registered,
    data: JSON.stringify(push),
  });
  // Notifications are objects of the worker and cannot cross to the test, so just their title and
  // body are taken out as plain values.
  const shown = () =>
    worker.evaluate(async () => {
      const { registration } = globalThis as unknown as Worker;
      return (await registration.getNotifications()).map(({ title, body }) => ({ title, body }));
    });
  await expect.poll(shown).toEqual([{ title: 'Ben', body: 'The boiler has come' }]);

  // A mark on the window outlives a change of address within the page, but not a new load. The
  // last check looks for it.
  await page.evaluate(() => Object.assign(window, { isTheSame: true }));
  await worker.evaluate(async () => {
    const { registration, NotificationEvent, ...scope } = globalThis as unknown as Worker;
    const [notification] = await registration.getNotifications();
    if (notification) {
      globalThis.dispatchEvent(new NotificationEvent('notificationclick', { notification }));
    }
    return Object.keys(scope).length;
  });
  // The id of the message is not known here, so the pattern ends at the start of the anchor.
  await expect(page).toHaveURL(new RegExp(`/app/chat/${direct}#msg-`));
  await expect(page.getByText('The boiler has come').last()).toBeVisible();
  expect(await page.evaluate(() => 'isTheSame' in window)).toBe(true);
});
