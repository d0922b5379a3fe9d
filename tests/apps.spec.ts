/** An Owner connects another tool: it posts, hears what happens and answers commands; and a script uses a key. */
import { startApp } from '#server/domains/apps/public/testing.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { makeCrm } from '#server/outside/halvo-crm/testing.ts';
import { expectAccessible } from './support/accessible.ts';
import { expect, test } from './support/test.ts';

test('an app posts into a channel, hears of messages until it answers, and answers a command', async ({
  server,
  team,
}) => {
  // Plays the other tool: `answer` is what it replies from then on, and `heard` collects the
  // requests it got.
  const app = await startApp();
  const [ann, ben] = [await team.join('Ann', 'owner'), await team.join('Ben')];
  const id = makeConversation([ann, ben], { name: 'sales' });
  const { page } = ann;
  await page.goto('/app/integrations');
  const apps = page.getByRole('region', { name: 'Apps', exact: true });
  await apps.getByRole('textbox', { name: 'Name' }).fill('Leads');
  await apps.getByRole('button', { name: 'Add app' }).click();
  const card = apps.getByRole('article', { name: 'Leads' });
  await expect(card.getByRole('group', { name: 'Signing secret' })).toBeVisible();

  await card.getByRole('combobox', { name: 'Channel' }).selectOption('#sales');
  await card.getByRole('button', { name: 'Make a webhook' }).click();
  const address = await card
    .getByRole('group', { name: 'Webhook address' })
    .locator('code')
    .first()
    .innerText();
  // No key or cookie goes with it: the address alone lets one post. It is sent before the outgoing
  // webhook is set up, so it does not count among the deliveries checked further down.
  expect((await fetch(address, { method: 'POST', body: '{"text": "*Hi*"}' })).status).toBe(200);

  await card.getByText('Outgoing webhooks: tell the app what happens').click();
  await card.getByRole('textbox', { name: 'Send events to' }).fill(`${app.address}/events`);
  await card.getByRole('checkbox', { name: 'message.created' }).check();
  await card.getByRole('checkbox', { name: '#sales' }).check();
  await card.getByRole('button', { name: 'Save' }).click();
  await expect(page.getByText('Saved', { exact: true })).toBeVisible();

  await card.getByText('“/” commands').click();
  await card.getByRole('textbox', { name: 'Command' }).fill('/lead');
  await card.getByRole('textbox', { name: 'What it does' }).fill('Look up a lead');
  await card.getByRole('textbox', { name: 'Send it to' }).fill(`${app.address}/lead`);
  await card.getByRole('button', { name: 'Add command' }).click();
  await expect(card.getByText('/lead', { exact: true })).toBeVisible();
  await expectAccessible(page);

  // Set before Ben writes, so that the first delivery is sure to fail.
  app.answer = { status: 500 };
  await ben.page.goto(`/app/chat/${id}`);
  // The stars of the webhook's `*Hi*` have become bold type, and the text between them is exactly
  // “Hi”.
  await expect(ben.page.locator('b, strong').filter({ hasText: /^Hi$/ })).toBeVisible();
  const box = ben.page.getByRole('textbox', { name: 'Message #sales' });
  await box.fill('Who takes Bob?');
  await box.press('Enter');
  await expect(card.getByText('Trying again (1 tries, 500)')).toBeVisible();
  app.answer = { status: 204 };
  // The next try waits for the server's clock, so that is moved on by 60,000 ms. The answer has to
  // change first, or the second try would fail as well.
  server.moveClock(60_000);
  await expect(card.getByRole('cell', { name: 'Sent' })).toBeVisible();
  const tries = app.heard.map(({ headers }) => headers['x-halvo-delivery']);
  // Two requests with one id: the failed try and its repeat are the same delivery, and an app can
  // tell by the id that it is no new message.
  expect(tries).toHaveLength(2);
  expect(new Set(tries).size).toBe(1);

  app.answer = { status: 200, body: { text: 'Bob is *warm*.', visibility: 'me' } };
  // Typed key by key, as the list of commands opens while one types. The option joins the command,
  // its description and the app's name.
  await box.pressSequentially('/lead');
  await expect(ben.page.getByRole('option', { name: '/lead Look up a lead Leads' })).toBeVisible();
  await box.pressSequentially(' bob');
  await box.press('Enter');
  const note = ben.page.getByRole('status').filter({ hasText: 'Only visible to you' });
  await expect(note).toContainText('Leads: Bob is warm.');
  await expect(box).toHaveValue('');
  // An answer that comes later is there too, and waits until it is put away.
  const responseUrl = String(app.heard.at(-1)?.body.responseUrl);
  // The command was the last thing the app heard, so its body holds the address for later answers.
  // Had nothing been heard, `responseUrl` would be the text “undefined” and this fetch would fail.
  await fetch(responseUrl, { method: 'POST', body: '{"text": "Bob bought."}' });
  await expect(note).toContainText('Bob bought.');
  await expectAccessible(ben.page);
  await ben.page.reload();
  await expect(note).toContainText('Bob bought.');
  await note.getByRole('button', { name: 'Dismiss' }).click();
  await expect(note).toBeHidden();
  await page.goto(`/app/chat/${id}`);
  // Ben's own message is awaited first: `toBeHidden` also passes while nothing has loaded, so the
  // next check would prove nothing without it.
  await expect(page.getByText('Who takes Bob?')).toBeVisible();
  await expect(page.getByText('Bob is')).toBeHidden();
  app.stop();
});

test('a key is shown once, and one that only reads posts nothing', async ({ server, team }) => {
  const ann = await team.join('Ann', 'owner');
  const id = makeConversation([ann], { name: 'sales' });
  const { page } = ann;
  await page.goto('/app/integrations');
  const keys = page.getByRole('region', { name: 'API keys' });
  await keys.getByRole('textbox', { name: 'Name' }).fill('Report');
  await keys.getByRole('button', { name: 'Make key' }).click();
  const key = await keys.getByRole('group', { name: 'API key “Report”' }).locator('code').first().innerText();
  // Calls the API as a script does, with the key and no cookies. Without a body the spread adds
  // nothing, which GET needs, as fetch refuses a body there.
  const ask = (method: string, body?: string) =>
    fetch(`${server.address}/api/v1/chat/conversations/${id}/messages`, {
      method,
      headers: { authorization: `Bearer ${key}` },
      ...(body && { body }),
    });
  expect((await ask('GET')).status).toBe(200);
  // 403 and not 401: the key is known but may not write. Once it is revoked, the same GET gives
  // 401.
  expect((await ask('POST', '{"text": "Hi", "clientKey": "report-1"}')).status).toBe(403);
  await page.reload();
  await expect(keys.getByText(`ends …${key.slice(-4)}`)).toBeVisible();
  // Looks through the whole markup and not just the visible text, since the last four characters
  // are all that may remain of the key.
  expect(await page.content()).not.toContain(key);
  await keys.getByRole('button', { name: 'Revoke' }).click();
  await page.getByRole('dialog').getByRole('button', { name: 'Revoke' }).click();
  await expect(page.getByText('Key revoked')).toBeVisible();
  expect((await ask('GET')).status).toBe(401);
});

test('the Owner connects the CRM with its key, and ends that again', async ({ server, team }) => {
  const { page } = await team.join('Ann', 'owner');
  const { key } = makeCrm('Ann & Co').link();
  await page.goto('/app/crm');
  await expect(page).toHaveURL(/\/app\/connections$/);
  // Used twice: with text that is no key, which the form must turn down, and then with the real
  // one, which replaces it because `fill` overwrites the field.
  const connect = async (typed: string) => {
    // `crmOf` swaps the host and keeps scheme and port, so the CRM is reached on the port of this
    // same server. It may be declared below, as the tests run once the module has loaded.
    await page.getByRole('textbox', { name: 'Halvo CRM address' }).fill(crmOf(server.address));
    await page.getByRole('textbox', { name: 'Connection key' }).fill(typed);
    await page.getByRole('button', { name: 'Connect', exact: true }).click();
  };
  await connect('no key');
  await expect(page.getByText('Paste the whole key from Halvo CRM')).toBeVisible();
  await connect(key);
  await expect(page.getByText('Connected to Halvo CRM')).toBeVisible();
  await expect(page.getByRole('region', { name: 'Connection' })).toContainText('Ann & Co');
  await expect(page.getByRole('textbox', { name: 'Connection key' })).toHaveValue('');
  await expectAccessible(page);
  await page.getByRole('button', { name: 'Disconnect' }).click();
  await page.getByRole('dialog').getByRole('button', { name: 'Disconnect' }).click();
  await expect(page.getByRole('heading', { name: 'Connect', exact: true })).toBeVisible();
});

/** The stand-in has a site of its own on the same server. */
const crmOf = (address: string) => address.replace(/\/\/[^:/]+/, '//crm.localhost');
