/** The phone app: what a person does with it, on a made-up phone. */
import type { Browser } from '@playwright/test';
import { all, sql } from '#server/core/database.ts';
import { makeOrganization, makePerson, type TestPerson } from '#server/core/testing.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';
import { expectAccessible } from './support/accessible.ts';
import { loseAnswers } from './support/lose-answers.ts';
import { KEYBOARD, openPhone } from './support/phone.ts';
import { expect, test } from './support/test.ts';

const HOME = 'https://localhost/app';

/** Requests of somebody else, from wherever they are. */
const asking =
  (address: string, { token }: TestPerson) =>
  async <Answer>(method: string, path: string, body?: object): Promise<Answer> => {
    // The status is not looked at: a refused request hands back the body of its error as if it
    // were the answer.
    const answer = await fetch(`${address}/api/v1${path}`, {
      method,
      headers: { authorization: `Bearer ${token}`, 'x-ketto-request': '1' },
      ...(body && { body: JSON.stringify(body) }),
    });
    const text = await answer.text();
    // An answer without a body gives undefined, because `JSON.parse` throws on an empty text.
    return (text ? JSON.parse(text) : undefined) as Answer;
  };

test('on an iPhone: from a cellar to a channel, to a ticket of the other company, and past a call', async ({
  browser,
  server: { address },
}) => {
  const [bakery, florist] = [makeOrganization('Bakery'), makeOrganization('Florist')];
  const [ann, ben] = [makePerson(bakery, 'Ann', 'owner'), makePerson(bakery, 'Ben')];
  // The same user a second time, as staff of the other company. She is one person with two
  // memberships, and the phone holds the token of the one at the bakery.
  const annThere = makePerson(florist, 'Ann', 'staff', ann.userId);
  const channel = makeConversation([ann, ben], { name: 'Kitchen' });
  const phone = await openPhone(browser, { platform: 'ios', address, token: ann.token });
  const { page, context } = phone;

  await context.setOffline(true);
  await page.goto(`${HOME}/inbox`);
  await expect(page.getByRole('heading', { name: 'Halvo Varno is not answering' })).toBeVisible();
  // Nothing is pressed or loaded again after this: the page has to notice by itself that the
  // connection is back.
  await context.setOffline(false);
  await expect(page.getByRole('heading', { name: 'Inbox' })).toBeVisible();
  // The phone itself learns who is signed in, too.
  const session = () => phone.told('VarnoShared', 'setSession').at(-1);
  // What counts is the last session the phone was told of, and it arrives some time after the
  // page, hence the polling.
  await expect.poll(session).toMatchObject({ token: ann.token, server: address, org: bakery });

  await page.getByRole('link', { name: 'Home' }).click();
  await page.getByRole('link', { name: /Kitchen/ }).click();
  const box = page.getByRole('textbox', { name: 'Message #Kitchen' });
  await box.focus();
  await phone.keyboard(true);
  await box.pressSequentially('Lunch, @be');
  const suggestion = page.getByRole('option', { name: 'Ben' });
  await expect(suggestion).toBeVisible();
  // What is left of the 844 pixels of the screen above the keyboard. The suggestion, the text box
  // and the button must all end within it, measured at their lower edge.
  const free = 844 - KEYBOARD;
  for (const part of [suggestion, box, page.getByRole('button', { name: 'Send', exact: true })]) {
    const place = await part.boundingBox();
    expect((place?.y ?? 0) + (place?.height ?? 0)).toBeLessThanOrEqual(free);
  }
  await suggestion.click();
  await page.getByRole('button', { name: 'Send', exact: true }).click();
  await expect(page.getByText('Lunch, @Ben')).toBeVisible();
  expect(await messagesIn(channel)).toEqual([{ text: 'Lunch, @Ben', files: 0 }]);
  await expectAccessible(page);
  await phone.keyboard(false);

  // Somebody at the other company gives her a ticket while the phone is in her pocket.
  const vavados = () => phone.told('VarnoShared', 'setVavados').at(-1)?.vavados;
  // The app has to have told the phone about the florist before it goes to the background, as the
  // rest of this part takes place there.
  await expect.poll(vavados).toHaveProperty(florist);
  // Set in both ways: the state for an app that asks, and the event for one that listens. Coming
  // back further down does the same in reverse.
  phone.state.isActive = false;
  phone.tell('App', 'appStateChange', { isActive: false });
  const cleo = asking(address, makePerson(florist, 'Cleo'));
  const ticket = makeTicket(florist, { subject: 'Roses for Friday' });
  // The ticket goes to her membership at the florist and not to the one at the bakery, so the push
  // has to carry the florist's `orgId`.
  await cleo('PATCH', `/tickets/${ticket}`, { assigneeMembershipId: annThere.membershipId });
  // Declared out here because the tap further down needs what the retried block has found.
  let pushed: { push: object } | undefined;
  await expect(async () => {
    const answer = await fetch(`${address}/api/phone-push/${phone.state.pushToken}`);
    // The latest push counts. As long as there is none this is undefined, the comparison fails,
    // and the block is tried again.
    pushed = ((await answer.json()) as { data: { push: object }[] }).data.at(-1);
    expect(pushed).toMatchObject({ push: { varno: { kind: 'assigned', orgId: florist, ticketId: ticket } } });
  }).toPass();
  phone.state.isActive = true;
  phone.tell('App', 'appStateChange', { isActive: true });
  // The tap hands back the very push that the server sent, so the test also notices when the two
  // sides no longer agree on its form.
  const notification = { id: '1', data: pushed?.push };
  phone.tell('PushNotifications', 'pushNotificationActionPerformed', { actionId: 'tap', notification });
  // The app was at the bakery, yet a ticket of the florist opens: the tap also changes the
  // company.
  await expect(page.getByRole('heading', { name: 'Roses for Friday' })).toBeVisible();
  await expect(page).toHaveURL(`${HOME}/tickets/${ticket}`);

  // Ben calls her at the bakery: she turns it down on the lock screen.
  await expect.poll(vavados).toHaveProperty(bakery);
  const call = await asking(address, ben)<{ id: string }>('POST', '/calls', {
    conversationId: makeConversation([ann, ben], { kind: 'direct' }),
  });
  const stateOfAnn = () =>
    all(sql`select state from callMembers where callId = ${call.id} and membershipId = ${ann.membershipId}`);
  // No polling is needed, as the call has been answered for by the server and the row is there.
  expect(stateOfAnn()).toEqual([{ state: 'ringing' }]);
  // Turned down outside the app, for the bakery, while the app shows the florist. The server must
  // hear of it, and the ticket on the screen must stay.
  phone.tell('VarnoCall', 'ended', { callId: call.id, orgId: bakery, declined: true });
  await expect.poll(stateOfAnn).toEqual([{ state: 'declined' }]);
  await expect(page).toHaveURL(`${HOME}/tickets/${ticket}`);
  expect(phone.lost).toEqual([]);
  await context.close();
});

/**
 * The messages in their order, each with its number of files. A message that was sent twice would
 * show up as a second row. The test above may use this constant because its body runs after the
 * whole module has been loaded.
 */
const messagesIn = async (conversationId: string) =>
  all<{ text: string; files: number }>(
    sql`select text, (select count(*) from fileCarriers where carrierId = messages.id) as files
        from messages where conversationId = ${conversationId} and kind = 'text' order by seq`,
  );

test('a call from the other company is answered where a file is on its way, and the file goes on', async ({
  browser,
  server: { address },
}) => {
  const [bakery, florist] = [makeOrganization('Bakery'), makeOrganization('Florist')];
  const ann = makePerson(bakery, 'Ann', 'owner');
  const [annThere, cleo] = [makePerson(florist, 'Ann', 'staff', ann.userId), makePerson(florist, 'Cleo')];
  const phone = await openPhone(browser, { platform: 'android', address, token: ann.token });
  const { page, context } = phone;
  // A gate for the upload: the route below waits for this promise, and `letGo` opens it when the
  // test is ready.
  const { promise: isLetGo, resolve: letGo } = Promise.withResolvers<void>();
  await page.route('**/api/v1/files', async (route) => {
    await isLetGo;
    await route.continue();
  });
  await page.goto(`${HOME}/chat/${makeConversation([ann], { name: 'Kitchen' })}`);
  const form = page.getByRole('form', { name: 'Message #Kitchen' });
  // Made inside the page, as a file on the clipboard exists in the browser alone. The event
  // bubbles, so a listener further up gets it too.
  await form.getByRole('textbox').evaluate((box) => {
    const clipboardData = new DataTransfer();
    clipboardData.items.add(new File(['plan'], 'plan.txt', { type: 'text/plain' }));
    box.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
  });
  // The upload has begun and is now held at the gate. Without this check the call might come
  // before there is anything on its way.
  await expect(form.getByText('Uploading…')).toBeVisible();

  const call = await asking(address, cleo)<{ id: string }>('POST', '/calls', {
    conversationId: makeConversation([annThere, cleo], { kind: 'direct' }),
  });
  // Ann's page is at the bakery, and the call belongs to the florist. Answering it must not throw
  // away the form with the unfinished file.
  phone.tell('VarnoCall', 'answer', { callId: call.id, orgId: florist });
  const screen = page.getByRole('dialog', { name: 'Call: Cleo' });
  await expect(screen).toBeVisible();
  // Opened while the call is on the screen, so the upload ends under it. After leaving, the same
  // form must still hold the file and send it.
  letGo();
  await screen.getByRole('button', { name: 'Leave call' }).click();
  await form.getByRole('button', { name: 'Send', exact: true }).click();
  await expect(page.getByRole('log').getByText('plan.txt')).toBeVisible();
  await context.close();
});

test('on Android: sixty photos go to three places, each of which gets them once', async ({
  browser,
  server: { address },
}) => {
  const ann = makePerson(makeOrganization('Bakery'), 'Ann', 'owner');
  const names = ['Kitchen', 'Counter', 'Cellar'];
  const places = names.map((name) => makeConversation([ann], { name }));
  const phone = await openPhone(browser, { platform: 'android', address, token: ann.token });
  const { page, context } = phone;
  const files = Array.from({ length: 60 }, (_, index) => {
    const path = `shared/${index}.jpg`;
    phone.files.set(path, { data: btoa(`photo ${index}`), mtime: index });
    return { path: `file:///phone/${path}`, name: `${index}.jpg`, type: 'image/jpeg' };
  });
  // Told before the page is opened: what was shared has to wait for an app that is not running
  // yet.
  phone.tell('VarnoShared', 'shared', { files, text: 'From the fair' });
  await page.goto(HOME);
  await expect(page.getByText('Only the first 50 files are sent.')).toBeVisible();
  // The checkbox of a conversation can be there more than once, so the last one with its name is
  // taken. They are ticked in the order Kitchen, Counter, Cellar.
  for (const name of names)
    await page
      .getByRole('checkbox', { name: `#${name}` })
      .last()
      .click();
  await expectAccessible(page);

  // It has arrived there, and nobody told the phone.
  const counter = `**/conversations/${places[1]}/messages`;
  await loseAnswers(page, counter);
  await page.getByRole('button', { name: 'Send to 3' }).click();
  // The places are served one after another, and the first without an answer stops the rest.
  // Kitchen has it, Counter is in doubt, and Cellar has not been tried.
  const toast = page.getByText('Sent to #Kitchen. Not sent to #Counter or after it yet.');
  await expect(toast).toBeVisible({ timeout: 60_000 });
  // Lifted before the second try, which would lose its answer like the first.
  await page.unroute(counter);
  // Kitchen is done and no longer among them. Counter gets the same message a second time,
  // although the first has arrived.
  await page.getByRole('button', { name: 'Send to 2' }).click();
  await expect(page.getByText('Sent to 2 conversations')).toBeVisible({ timeout: 60_000 });
  // One message with 50 files in each place: the repeated one at Counter was recognised and not
  // added again.
  for (const place of places) expect(await messagesIn(place)).toEqual([{ text: 'From the fair', files: 50 }]);
  await context.close();
});

test('Android’s Back closes what lies on top, and leaves the page only then', async ({
  browser,
  server: { address },
}) => {
  const ann = makePerson(makeOrganization('Bakery'), 'Ann', 'owner');
  const phone = await openPhone(browser, { platform: 'android', address, token: ann.token });
  const { page, context } = phone;
  await page.goto(`${HOME}/home`);
  await page.getByRole('link', { name: 'You', exact: true }).click();
  await page.getByRole('link', { name: 'Appearance' }).click();
  await expect(page.getByRole('heading', { name: 'Appearance' })).toBeVisible();
  // Opens the report dialog on top of the page without a press, so that Back has something to
  // close.
  await page.evaluate(() => dispatchEvent(new CustomEvent('varno:report', { detail: { screenshot: null } })));
  const report = page.getByRole('dialog');
  await expect(report).toBeVisible();
  const back = () => phone.tell('App', 'backButton', { canGoBack: true });
  // The phone says that there is a page to go back to, and still the first press closes the dialog
  // and leaves Appearance in place. The second one goes back to `/you`.
  back();
  await expect(report).toBeHidden();
  await expect(page.getByRole('heading', { name: 'Appearance' })).toBeVisible();
  back();
  await expect(page).toHaveURL(`${HOME}/you`);
  phone.tell('App', 'backButton', { canGoBack: false });
  // With nothing left to go back to, the app is put away. Exactly one such call also shows that
  // the two presses before did not cause any.
  await expect.poll(() => phone.told('App', 'minimizeApp')).toHaveLength(1);
  await context.close();
});

/** The person's way through the pages that the phone opens in a browser of its own. */
const throughBrowser =
  (browser: Browser, press: (page: Awaited<ReturnType<Browser['newPage']>>) => Promise<unknown>) =>
  async ({ url, redirect }: { url: string; redirect: string }) => {
    const page = await browser.newPage();
    // Watched from before the page opens, so that a quick return is not missed. The request is
    // enough; the address it leads to need not load.
    const back = page.waitForRequest((request) => request.url().startsWith(redirect));
    await page.goto(url);
    await press(page);
    // The full address, with whatever the sign-in has added to it, because that is what the app
    // gets as its answer.
    const address = (await back).url();
    await page.close();
    return { url: address };
  };

test('somebody signs in through the phone’s browser, hears of a newer version, and signs out', async ({
  browser,
  server: { address },
}) => {
  // The person is picked by a button with this name, so it must fit nobody whom other tests have
  // made on the same server.
  const name = `Olga ${crypto.randomUUID()}`;
  makePerson(makeOrganization('Bakery'), name, 'owner');
  const signIn = throughBrowser(browser, (page) => page.getByRole('button', { name }).click());
  const answers = { 'VarnoAuth.signIn': signIn, 'VarnoText.openFirst': () => ({ opened: true }) };
  // Opened without a token, so the app starts signed out and has to go through `signIn`.
  const phone = await openPhone(browser, { platform: 'ios', address, answers });
  const { page, context } = phone;
  const release = {
    version: '1.5',
    build: 42,
    notes: ['Calls ring'],
    storeUrl: 'https://store.example/varno',
  };
  await context.route(
    ({ pathname }) => pathname === '/api/v1/app/release',
    (route) =>
      route.fulfill({ json: release, headers: { 'access-control-allow-origin': 'https://localhost' } }),
  );
  await page.goto(HOME);
  await page.getByRole('button', { name: 'Sign in' }).click();
  await expect(page.getByRole('heading', { name: 'Home' })).toBeVisible();
  const prompt = page.getByRole('dialog', { name: 'A new version of Halvo Varno is ready' });
  await expect(prompt).toContainText('Calls ring');
  await expectAccessible(page);
  await prompt.getByRole('button', { name: 'Update' }).click();
  await expect(prompt).toBeHidden();
  // One call with the address from the release: the button leaves it to the phone to open the
  // store.
  expect(phone.told('VarnoText', 'openFirst')).toEqual([{ urls: [release.storeUrl] }]);

  await page.getByRole('link', { name: 'You', exact: true }).click();
  await page.getByRole('button', { name: 'Sign out' }).click();
  await expect(page.getByRole('heading', { name: 'Welcome to Halvo Varno' })).toBeVisible();
  // Signing out has to clear two places: what the phone keeps in its safe, and the session that it
  // was told of on its own.
  expect([...phone.safe.keys()]).toEqual([]);
  expect(phone.told('VarnoShared', 'setSession').at(-1)).toMatchObject({ token: null });
  await context.close();
});
