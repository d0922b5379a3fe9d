/** One person who works for two companies: they always get where the thing is that they pressed. */
import type { Page } from '@playwright/test';
import { get, sql } from '#server/core/database.ts';
import { makeOrganization, makePerson } from '#server/core/testing.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';
import type { Me } from '#shared/records/me.ts';
import { expectAccessible } from './support/accessible.ts';
import { withDevices } from './support/calls/devices.ts';
import { type Colleague, expect, test } from './support/test.ts';

// Stands outside of the tests, so it holds for the whole file.
test.use(withDevices);

/**
 * Exact, because the names are short and would otherwise match any longer name that contains them.
 */
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });
/**
 * Asks the server which company is active, not the page, so a test can tell the two apart. Without
 * an active company the answer is undefined.
 */
const atWork = async ({ api }: Colleague) =>
  ((await (await api.get('/api/v1/me')).json()) as Me).organization?.name;

/** Ella works for the test's company, and for the florist, where she is somebody else to her colleagues. */
function alsoAtFlorist(ella: Colleague) {
  const florist = makeOrganization('Florist');
  // A membership belongs to one company, and the user behind it can have several. That user is
  // looked up here so that the second membership goes to the same person.
  const { userId = '' } =
    get<{ userId: string }>(sql`select userId from memberships where id = ${ella.membershipId}`) ?? {};
  const there = makePerson(florist, ella.name, 'staff', userId);
  // Changes the active company on the server alone, as another window would. An open page is not
  // told, which several tests depend on.
  const goTo = (organizationId: string) =>
    ella.api.post('/api/v1/me/active-organization', { data: { organizationId } });
  return { florist, there, goTo };
}

test('a link opens in the company to which it belongs, and tells others nothing', async ({ team }) => {
  const ella = await team.join('Ella');
  const { florist } = alsoAtFlorist(ella);
  const { page, api } = ella;
  // Ella is still at work in the test's company when this link is opened, so the page has to
  // change companies to show it.
  const roses = makeTicket(florist, { subject: 'Forty roses' });
  await page.goto(`/app/tickets/${roses}`);
  await expect(page.getByRole('heading', { name: 'Forty roses' })).toBeVisible();
  expect(await atWork(ella)).toBe('Florist');
  // Now the other way round, from the florist back, and with a chat instead of a ticket.
  const tea = makeConversation([ella], { name: 'tea' });
  await page.goto(`/app/chat/${tea}`);
  await expect(page.getByRole('form', { name: 'Message #tea' })).toBeVisible();
  expect(await atWork(ella)).toBe('Test company');

  // Ella has no membership there, so this ticket exists but is not hers to see.
  const secret = makeTicket(makeOrganization('Rival'), { subject: 'Their secret' });
  await page.goto(`/app/tickets/${secret}`);
  await expect(page.getByText('This ticket is not here any more.')).toBeVisible();
  // Compares whole bodies: a ticket of strangers must be answered exactly like an id that was
  // never given out, or the answer would reveal that it exists.
  const placeOf = async (id: string) => (await api.get(`/api/v1/me/place?path=/app/tickets/${id}`)).text();
  expect(await placeOf(secret)).toBe(await placeOf(crypto.randomUUID()));
  // A link that led nowhere must not have moved her to another company either.
  expect(await atWork(ella)).toBe('Test company');
});

/** What the test uses inside of the worker, where Playwright runs it. */
type Worker = {
  registration: ServiceWorkerRegistration;
  clients: object;
  dispatchEvent: (event: Event) => boolean;
  NotificationEvent: new (type: string, about: { notification: Notification }) => Event;
};

test('a notification that is pressed while no page is open leads to its company', async ({
  team,
  server,
}) => {
  const ella = await team.join('Ella');
  const { florist, there } = alsoAtFlorist(ella);
  const { page } = ella;
  // The conversation needs to know its company, so the florist's id is added to the membership
  // made there.
  const roses = makeConversation([{ ...there, organizationId: florist }], { name: 'roses' });
  // Without this permission the browser refuses to show a notification, and the worker would fail
  // before anything is pressed.
  await page.context().grantPermissions(['notifications'], { origin: server.address });
  await page.goto('/download');
  // Listened for before the registration below, as the worker may start at once.
  const started = page.context().waitForEvent('serviceworker');
  await page.evaluate(async () => {
    await navigator.serviceWorker.register('/sw.js', { scope: '/' });
    // Resolves when a worker is active. Before that no notification can be shown through the
    // registration.
    await navigator.serviceWorker.ready;
  });
  // This function runs inside the service worker, not in the page, and gets its data as a copy.
  const opened = await (await started).evaluate(
    async (data) => {
      const { registration, clients, NotificationEvent } = globalThis as unknown as Worker;
      await registration.showNotification('New message', { data });
      // A worker may not construct a notification itself, so the one just shown is fetched back to
      // go with the event.
      const [notification] = await registration.getNotifications();
      // Browsers open a window for a real press only.
      const opening = new Promise<string>((resolve) => {
        // Takes the place of the browser's own function and passes on the address that the worker
        // wanted to open. If the worker opens nothing, the promise stays pending and the test runs
        // into its time limit.
        Object.defineProperty(clients, 'openWindow', { value: async (address: string) => resolve(address) });
      });
      // The event is built by hand and goes through the worker's real handler.
      if (notification) dispatchEvent(new NotificationEvent('notificationclick', { notification }));
      return await opening;
    },
    { url: `/app/chat/${roses}#msg-1`, orgId: florist },
  );
  // Plays the part of the window that would have opened. Ella is still in the test's company, so
  // the address alone has to carry her to the florist.
  await page.goto(opened);
  await expect(page.getByRole('form', { name: 'Message #roses' })).toBeVisible();
  // The address has to end up as the plain link with its message, without what helped it to the
  // right company.
  await expect(page).toHaveURL(`/app/chat/${roses}#msg-1`);
  expect(await atWork(ella)).toBe('Florist');
});

test('in a call of the other company its people can be added, and its files shown', async ({ team }) => {
  // Four minutes for this test alone, as a call between two browsers and a shown file take their
  // time.
  test.setTimeout(240_000);
  const [ann, ella] = [await team.join('Ann'), await team.join('Ella')];
  const { florist, goTo } = alsoAtFlorist(ella);
  // Flora works only at the florist, so seeing her in the call's list would mean that the wrong
  // company was asked.
  makePerson(florist, 'Flora', 'staff');
  // Before the page opens, so that it starts out in the florist's company and the call comes from
  // the other one.
  await goTo(florist);
  await ella.page.goto('/app');
  // The page has to be up before Ann calls, or there might be nobody to show the call to.
  await expect(button(ella.page, 'Your account')).toBeVisible();
  const direct = makeConversation([ann, ella], { kind: 'direct' });
  await ann.page.goto(`/app/chat/${direct}`);
  await button(ann.page, 'Start a call').click();
  await button(ella.page, 'Accept').click();
  await button(ella.page, 'Add people').click();
  const people = ella.page.getByRole('dialog', { name: 'Add people' });
  await expect(people).toBeVisible();
  // The call belongs to the test's company, whose two people are both in it. This text also shows
  // that the list has loaded, which gives the check for Flora its weight.
  await expect(people.getByText('Everyone on your team is already in this call.')).toBeVisible();
  await expect(people.getByText('Flora')).toBeHidden();
  await people.getByRole('button', { name: 'Cancel' }).click();

  // Whichever company is active after the call was accepted, from here on it is the florist's.
  await goTo(florist);
  // The call above only told the server. This event tells the open page.
  await ella.page.evaluate(() => dispatchEvent(new Event('varno:org-switched')));
  // The name may stand in several places, where a check for one visible element would fail, so the
  // matches are counted.
  await expect.poll(() => ella.page.getByText('Florist').count()).toBeGreaterThan(0);
  await button(ella.page, 'Present a file').click();
  // Set up before the click, or the file chooser could open unnoticed.
  const chooser = ella.page.waitForEvent('filechooser');
  await button(ella.page, 'From this device').click();
  const [width, height] = [40, 30];
  // Lets the browser draw a black picture of 40 by 30 pixels, so no image file is needed.
  const picture = await ella.page.evaluate(
    ([w = 0, h = 0]) => {
      const canvas = Object.assign(document.createElement('canvas'), { width: w, height: h });
      canvas.getContext('2d')?.fillRect(0, 0, w, h);
      // Cuts off everything up to the comma of the data address. What remains is plain base64,
      // which has no comma of its own.
      return canvas.toDataURL('image/png').replace(/^.*,/, '');
    },
    [width, height],
  );
  await (await chooser).setFiles({
    name: 'plan.png',
    mimeType: 'image/png',
    buffer: Buffer.from(picture, 'base64'),
  });
  await expect(ann.page.getByText('Ella is presenting').first()).toBeVisible();
});

test('what was refused since another window went to the other company is told, and its words wait', async ({
  team,
}) => {
  const ella = await team.join('Ella');
  const { florist, goTo } = alsoAtFlorist(ella);
  const { page } = ella;
  const mailboxId = makeMailbox(ella.organizationId);
  const id = makeTicket(ella.organizationId, { mailboxId });
  await page.goto(`/app/tickets/${id}`);
  await button(page, 'Reply to Helen Ashworth by email').click();
  const box = page.getByRole('textbox', { name: 'Your email' });
  await box.fill('We come at ten.');
  // She presses before this window knows: a moment later it shows the other company.
  const { promise: pressed, resolve: press } = Promise.withResolvers<void>();
  // Holds back what the page asks about its user until the click has been made, so it cannot learn
  // of the change too early. Once the promise is resolved, later requests pass straight through.
  await page.route('**/api/v1/me', async (route) => {
    await pressed;
    await route.continue();
  });
  await goTo(florist);
  // Waits for the refusal itself: a POST answered with 401. A refused GET would not mean that the
  // email was turned down.
  const refused = page.waitForResponse(
    (answer) => answer.status() === 401 && answer.request().method() === 'POST',
  );
  await button(page, 'Send email').click();
  await refused;
  // Only after the refusal may the page learn where it is now. Released earlier, it could leave
  // the ticket before anything was sent.
  press();
  const told = page.getByRole('status').filter({ hasText: 'What you wrote waits in Test company.' });
  await expect(told).toBeVisible();
  // At this moment the window has followed to the florist, while the words belong to the test's
  // company.
  expect(await atWork(ella)).toBe('Florist');
  // What is told goes after a while.
  await told.getByRole('button', { name: 'Open' }).click();
  await expect(box).toHaveText('We come at ten.');
  // Opening the reply brought her back to its company as well, otherwise it could not be sent from
  // there.
  expect(await atWork(ella)).toBe('Test company');
  await expectAccessible(page);
});
