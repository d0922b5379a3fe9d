/** News reach people over whatever else they do on their computer. */
import { randomUUID } from 'node:crypto';
import { makeOrganization, makePerson } from '#server/core/testing.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import type { ChatSidebar } from '#shared/records/chat.ts';
import { expect, test } from './support/desktop.ts';
import { signInButton, signInInBrowser, startSigningIn } from './support/signing-in.ts';

test('with the window closed a card comes over other apps, takes the answer, and is gone once one signs out', async ({
  startDesktop,
  context: browser,
  server,
}) => {
  const organizationId = makeOrganization();
  const [ann, ben] = [
    makePerson(organizationId, `Ann ${randomUUID()}`, 'owner'),
    makePerson(organizationId, 'Ben'),
  ];
  const direct = makeConversation([ann, ben], { kind: 'direct' });
  // Calls the API as the person whose token is given: a POST when there is data, otherwise a GET.
  // An answer of 204 has no body to parse and gives undefined.
  const ask = async (token: string, path: string, data?: object) => {
    const headers = { authorization: `Bearer ${token}`, 'x-ketto-request': '1' };
    const body = data && JSON.stringify(data);
    const answer = await fetch(`${server.address}/api/v1${path}`, {
      method: data ? 'POST' : 'GET',
      headers,
      body: body ?? null,
    });
    return answer.status === 204 ? undefined : ((await answer.json()) as unknown);
  };
  const say = (text: string) =>
    ask(ben.token, `/chat/conversations/${direct}/messages`, { text, clientKey: randomUUID() });
  // One number for each of Ann's direct conversations. She has only the one with Ben, so the list
  // is `[0]` or `[1]`.
  const unread = async () =>
    ((await ask(ann.token, '/chat/sidebar')) as ChatSidebar).direct.map(
      (conversation) => conversation.unread,
    );

  const desktop = await startDesktop({ keyring: true });
  const { system } = desktop;
  const page = await desktop.page('/app');
  await desktop.startAgain(await signInInBrowser(browser, await startSigningIn(desktop, page), ann));
  await expect(page.locator('#main')).toBeVisible();
  await say('Are you there?');
  // Ann reads the conversation and leaves it open. The count starts at zero, and the next message
  // is unread only because the window is closed.
  await page.getByLabel('Sidebar').getByRole('link', { name: 'Ben' }).first().click();
  await expect(page.getByText('Are you there?').last()).toBeVisible();
  await expect.poll(unread).toEqual([0]);

  // Waited for from before the message, as the sound may be requested before the card is found. It
  // is the main page that plays it, although its window is closed by then.
  const played = page.waitForRequest('**/sounds/tone_halvo_varno.m4a');
  await system.useWindow(1, 'close');
  await say('The boiler has come');
  const cards = await desktop.page('/popup');
  const card = cards.getByRole('group', { name: 'Ben. Direct message' });
  await expect(card).toContainText('The boiler has come');
  await played;
  // Looks anew at each call, so it can be polled. It gives undefined when there is no such window,
  // which differs from a hidden one.
  const cardWindow = async () => (await system.look()).windows.find(({ url }) => url.endsWith('/popup'));
  // The card lies over other windows without taking the keyboard from them.
  await expect.poll(cardWindow).toMatchObject({ visible: true, focused: false, alwaysOnTop: true });
  const shown = (await system.look()).notifications.map(({ body }) => body);
  // The card stands in for the system's notification, so the message must not be announced twice.
  expect(shown).not.toContain('The boiler has come');
  await expect(cards.getByText('Development build')).toHaveCount(0);
  // Being shown on a card does not make a message read; the reply below does, and brings the count
  // back to 0.
  expect(await unread()).toEqual([1]);

  await card.getByRole('button', { name: 'Reply' }).click();
  await card.getByRole('textbox').fill('Good, I will tell her');
  await card.getByRole('textbox').press('Enter');
  await expect(card.getByText('Sent')).toBeVisible();
  await expect.poll(cardWindow).toMatchObject({ visible: false });
  expect(await unread()).toEqual([0]);

  await say('Read on the phone');
  await expect.poll(cardWindow).toMatchObject({ visible: true });
  // Read through the API, as from another device: the card has to go although nobody touched it.
  await ask(ann.token, '/notifications/read', { all: true });
  await expect.poll(cardWindow).toMatchObject({ visible: false });

  await say('One more thing');
  await expect.poll(cardWindow).toMatchObject({ visible: true });
  // Brings the main window back while the card is still up, so that signing out has a card to
  // clear away.
  await system.clickTray();
  await page.getByRole('button', { name: 'Your account' }).click();
  await page.getByRole('menuitem', { name: 'Sign out' }).click();
  await expect(signInButton(page)).toBeVisible();
  // Undefined, not merely invisible: signing out removes the card's window, while a reply or a
  // reading only hides it.
  expect(await cardWindow()).toBeUndefined();
});
