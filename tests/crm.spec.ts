/** The CRM inside the app: who wrote, what they owe, and where their documents belong. */
import type { Page } from '@playwright/test';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import { makeCrm } from '#server/outside/halvo-crm/testing.ts';
import type { FileInfo } from '#shared/records/files.ts';
import { expectAccessible } from './support/accessible.ts';
import { type Colleague, expect, test } from './support/test.ts';

/**
 * `exact` counts for strings only; Playwright ignores it when the name is a regular expression.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true });

/**
 * `/me` answers for whoever asks, so each colleague's id is read with their own API session.
 */
async function userOf({ api }: Colleague): Promise<string> {
  const me = (await (await api.get('/api/v1/me')).json()) as { user: { id: string } };
  return me.user.id;
}

test('the Owner pastes the key, and then a customer’s ticket tells who they are and what they owe', async ({
  team,
}) => {
  const [ann, ben] = [await team.join('Ann', 'owner'), await team.join('Ben')];
  const crm = makeCrm('Marlow Heating');
  crm.employ(await userOf(ann), 'owner');
  // The roles decide what is seen below: Ann as `owner` gets the amounts, Ben as `staff` gets a
  // sentence in their place.
  crm.employ(await userOf(ben), 'staff');
  crm.addInvoice(crm.addClient('Helen Ashworth', 'helen@mail.example'));
  // Two clients share one address, so it cannot settle who Clara is. The second half of the test
  // rests on that.
  for (const name of ['Clara Weiss', 'Weiss & Sons']) crm.addClient(name, 'clara@mail.example');
  const { page } = ann;
  const { crmUrl, key } = crm.link();
  await page.goto('/app/connections');
  // A whole page address goes in, not `crmUrl` alone, and the connection has to work all the same.
  await page.getByLabel('Halvo CRM address').fill(`${crmUrl}/halvo-crm/clients`);
  await page.getByLabel('Connection key').fill(key);
  await page.keyboard.press('Enter');
  await expect(page.getByText('Connected to Halvo CRM')).toBeVisible();
  await expect(page.getByText('Marlow Heating')).toBeVisible();

  const mailboxId = makeMailbox(ann.organizationId);
  // Delivers an email through the development endpoint. Only the sender differs from call to call,
  // and the check makes sure that it was accepted before a ticket is looked for.
  const write = async (fromName: string, fromEmail: string) => {
    const email = { fromName, fromEmail, subject: 'No hot water', text: 'Could someone come?' };
    expect((await ann.api.post(`/api/v1/mailboxes/${mailboxId}/dev-email`, { data: email })).ok()).toBe(true);
  };
  await write('Helen', 'helen@mail.example');
  await page.goto('/app/inbox?view=all&who=all');
  await page.getByRole('link', { name: /Helen/ }).click();
  const customer = page.getByRole('region', { name: 'Customer' });
  // The label and the amount touch because the text of neighbouring elements is compared without a
  // space between them. The one unpaid invoice is wholly overdue, so both sums are the same.
  await expect(customer).toContainText('Owing£1,200 (£1,200 overdue)');
  await expect(page.getByText('Linked to Helen Ashworth (their address is in Halvo CRM)')).toBeVisible();
  await expectAccessible(page);
  await ben.page.goto(page.url());
  await expect(ben.page.getByRole('region', { name: 'Customer' })).toContainText(
    'Amounts are shown only to people whose Halvo CRM role lets them see them.',
  );
  // This comes after the sentence has appeared, because a `not` check would pass at once on a
  // region that is still empty.
  await expect(ben.page.getByRole('region', { name: 'Customer' })).not.toContainText('£');

  // Two have this address, so a person says who it is, or makes a third.
  await write('Clara', 'clara@mail.example');
  await page.goto('/app/inbox?view=all&who=all');
  await page.getByRole('link', { name: /Clara/ }).click();
  // Without `exact`, a region with a longer name containing “client” would match as well.
  const client = page.getByRole('region', { name: 'Client', exact: true });
  await button(page, 'This is Weiss & Sons').click();
  await expect(page.getByText('Linked to Weiss & Sons')).toBeVisible();
  // A choice made by hand can be undone, and both candidates are then offered again.
  await button(page, 'Unlink').click();
  await expect(button(page, 'This is Clara Weiss')).toBeVisible();
  await client.getByLabel('Find a client').fill('nobody');
  await page.keyboard.press('Enter');
  await expect(client).toContainText('No client matches “nobody”.');
  await client.getByLabel('Or add them to Halvo CRM').fill('Clara’s Flat');
  await page.keyboard.press('Enter');
  await expect(client.getByText('Clara’s Flat')).toBeVisible();
  // Once the client is added the focus has to be on the region, so that somebody at the keyboard
  // keeps their place.
  await expect(client).toBeFocused();
});

test('the documents of a message go to one client, and those that failed go again', async ({ team }) => {
  const ann = await team.join('Ann', 'owner');
  const crm = makeCrm();
  crm.addClient('Helen Ashworth', 'helen@mail.example');
  expect((await ann.api.put('/api/v1/crm-link', { data: crm.link() })).ok()).toBe(true);
  const names = ['one.txt', 'two.txt', 'three.txt'];
  // The uploads run at the same time, but `Promise.all` keeps the order of `names`: `files[1]` is
  // two.txt whichever ends first.
  const files = await Promise.all(
    names.map(async (name) => {
      const headers = { 'x-file-name': name, 'content-type': 'application/octet-stream' };
      const answer = await ann.api.post('/api/v1/files', { headers, data: Buffer.from(name) });
      return (await answer.json()) as FileInfo;
    }),
  );
  const conversation = makeConversation([ann], { name: 'papers' });
  const data = { text: 'Papers', fileIds: files.map(({ id }) => id), clientKey: crypto.randomUUID() };
  await ann.api.post(`/api/v1/chat/conversations/${conversation}/messages`, { data });
  const { page } = ann;
  // The route reads this at each request, so setting it to false later is what makes the next try
  // succeed.
  let isBroken = true;
  await page.route(`**/files/${files[1]?.id}/crm`, async (route) => {
    // The file arrives, and the answer is lost.
    await route.fetch();
    // `fetch` has already sent the request, and `continue` sends it once more. The server thus
    // gets the second file once in the first round and twice in the retry, and must bear the
    // repeats.
    if (isBroken) await route.abort();
    else await route.continue();
  });
  await page.goto(`/app/chat/${conversation}`);
  await button(page, 'File all 3 in Halvo CRM').click();
  await expect(page.getByLabel('Find a client')).toBeFocused();
  await page.getByLabel('Find a client').fill('helen');
  await page.keyboard.press('Enter');
  await button(page, 'Helen Ashworth').click();
  const sheet = page.getByRole('dialog');
  // The sheet goes by the answers it got: the second file did arrive, yet it counts as not saved.
  await expect(sheet).toContainText('2 saved, 0 already in Halvo CRM, 1 not saved.');
  await expectAccessible(page);
  isBroken = false;
  await button(page, 'Try the 1 not saved again').click();
  // The retry adds one to the two from before. The file that the server already held counts as
  // saved, not as “already in Halvo CRM”.
  await expect(sheet).toContainText('3 saved, 0 already in Halvo CRM, 0 not saved.');
  await button(page, 'Done').click();
  // One link for each of the three files, the repeated one included.
  await expect(page.getByRole('link', { name: 'In Halvo CRM' })).toHaveCount(3);
});
