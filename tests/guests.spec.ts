/** Somebody from outside the company follows one channel. */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { simpleParser } from 'mailparser';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { expectAccessible } from './support/accessible.ts';
import { expect, test } from './support/test.ts';

test('a guest comes by the link of their e-mail, makes an account and sees one channel from then on', async ({
  browser,
  server,
  team,
}) => {
  // From the invitation to the first message, with an account in between.
  test.slow();
  const [ann, ben] = [await team.join('Ann', 'owner'), await team.join('Ben')];
  const id = makeConversation([ann, ben], { name: 'tea' });
  // Gus is never invited here. It exists so that the end of the test can ask for a channel that is
  // not his.
  const secret = makeConversation([ann, ben], { name: 'secret' });
  // Speaks as Ben through the API. Each call makes its own `clientKey`, so two calls do not share
  // one.
  const say = (text: string) =>
    ben.api.post(`/api/v1/chat/conversations/${id}/messages`, {
      data: { text, clientKey: crypto.randomUUID() },
    });
  // Sent before the invitation, and "Since then" after it: the guest may see only the second.
  await say('Before');

  const { page } = ann;
  await page.goto(`/app/chat/${id}?about=1`);
  await page.getByRole('button', { name: 'Invite a guest' }).click();
  const form = page.getByRole('form', { name: 'Invite a guest' });
  // Written with capitals on purpose: the list of invitations and the mail are expected to have it
  // in small letters.
  await form.getByLabel('Their email address').fill('Gus@Mail.example');
  // Whoever looks at the channel in between finds the address again.
  await page.keyboard.press('Escape');
  await expect(form).toBeHidden();
  await page.getByRole('button', { name: 'Invite a guest' }).click();
  await expect(form).toContainText('You began this earlier.');
  await expectAccessible(page);
  await form.getByRole('button', { name: 'Send invitation' }).click();
  await expect(page.getByRole('group', { name: 'Guest invitations' })).toContainText('gus@mail.example');
  await say('Since then');

  const folder = join(server.data, 'outbox');
  const mails = await Promise.all(
    readdirSync(folder).map((name) => simpleParser(readFileSync(join(folder, name)))),
  );
  // `to` can be one entry, a list or missing; wrapping and flattening turns all three into a list
  // whose first entry may be absent. The folder is read once, so the mail must be there by the
  // time the invitation is shown.
  const { text = '' } = mails.find(({ to }) => [to].flat()[0]?.text === 'gus@mail.example') ?? {};
  const link = /http\S+/.exec(text)?.[0] ?? '';
  // Whoever opens it as somebody else can sign out there, and would lose what only their device has.
  await page.goto(link);
  // Puts something unsent on Ann's device, which is what makes signing out ask first. After
  // "Cancel" her session must still answer with 200.
  await page.evaluate(() => localStorage.setItem('varno.unsent.reply', '{"text":"We come on Monday"}'));
  await page.getByRole('button', { name: 'Sign out and use another account' }).click();
  const question = page.getByRole('dialog', { name: 'Sign out and lose what you began to write?' });
  await question.getByRole('button', { name: 'Cancel' }).click();
  expect((await ann.api.get('/api/v1/me')).status()).toBe(200);

  // A context of its own has none of Ann's cookies, so the link is opened by somebody who is not
  // signed in.
  const context = await browser.newContext({ baseURL: server.address });
  const gus = await context.newPage();
  await gus.goto(link);
  await expect(gus.getByText('invites you to follow its channel #tea')).toBeVisible();
  // The address is compared whole, so nothing of the link may remain behind `/invite`.
  expect(gus.url()).toBe(`${server.address}/invite`);
  await expectAccessible(gus);
  await gus.getByRole('button', { name: 'Sign in or create a Halvo Account to join' }).click();
  await gus.getByRole('link', { name: 'Create a Halvo Account' }).click();
  await gus.getByLabel('Your name').fill('Gus Grant');
  await gus.getByLabel('Email address').fill('gus@mail.example');
  await gus.getByLabel('Password').fill('tea at four');
  await gus.getByRole('button', { name: 'Create account' }).click();
  await gus.getByRole('button', { name: 'Join as gus@mail.example' }).click();

  await expect(gus.getByText('Since then')).toBeVisible();
  // A text that is absent counts as hidden at once, so this is asked only after the later message
  // has appeared.
  await expect(gus.getByText('Before', { exact: true })).toBeHidden();
  await expectAccessible(gus);
  // Requests of the context carry the cookies of Gus's page, so the API is asked as him. The other
  // channel answers 404, as if it did not exist, while tickets are plainly refused with 403.
  const status = async (path: string) => (await context.request.get(`/api/v1${path}`)).status();
  expect(await status(`/chat/conversations/${id}/messages`)).toBe(200);
  expect(await status(`/chat/conversations/${secret}/messages`)).toBe(404);
  expect(await status('/tickets')).toBe(403);
  await context.close();
});

test('a channel gets an e-mail address, and another one', async ({ team }) => {
  const { page, ...ann } = await team.join('Ann', 'owner');
  await page.goto(`/app/chat/${makeConversation([ann], { name: 'leads' })}`);
  await page.getByRole('button', { name: 'Conversation settings' }).click();
  await page.getByRole('menuitem', { name: 'Email address for this channel' }).click();
  const sheet = page.getByRole('dialog', { name: 'Email address for #leads' });
  await sheet.getByRole('button', { name: 'Make an email address' }).click();
  // Looked up anew at each use, so after the change it finds the new address. The old one is kept
  // as text in `first` for the comparison.
  const address = sheet.getByText(/^leads-\w+@/);
  const first = await address.textContent();
  await sheet.getByRole('button', { name: 'Make a new address' }).click();
  await expectAccessible(page);
  // The first press does not finish the change; a button of the same name has to be pressed again.
  // The accessibility check in between looks at that halfway state.
  await sheet.getByRole('button', { name: 'Make a new address' }).click();
  await expect(address).not.toHaveText(first ?? '');
});
