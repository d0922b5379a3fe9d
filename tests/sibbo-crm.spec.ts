/** What Sibbo tells of clients, and who gets to see money. */
import type { Page } from '@playwright/test';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import { makeCrm } from '#server/outside/halvo-crm/testing.ts';
import { expectAccessible } from './support/accessible.ts';
import { type Colleague, expect, test } from './support/test.ts';

/**
 * The name must match in full, so that a dialog with a longer name containing it is not taken
 * instead.
 */
const sheet = (page: Page) => page.getByRole('dialog', { name: 'Sibbo', exact: true });
const press = (page: Page, name: string) => sheet(page).getByRole('button', { name, exact: true }).click();

/**
 * Filling the box also focuses it, so Enter goes there and sends the question.
 */
async function ask(page: Page, words: string): Promise<void> {
  await sheet(page).getByRole('textbox', { name: 'Ask Sibbo anything' }).fill(words);
  await page.keyboard.press('Enter');
}

/**
 * Consent is given through the API before the page loads, so the dialog opens ready for questions.
 * The page returned is the colleague's own, not a new one.
 */
async function openSibbo({ api, page }: Colleague): Promise<Page> {
  await api.put('/api/v1/ketto-ai/consent', { data: { agree: true } });
  await page.goto('/app');
  await page.getByRole('button', { name: 'Sibbo', exact: true }).click();
  return page;
}

test('a client who is late is reminded at one press, and of two with one name the right one is told of', async ({
  team,
}) => {
  const [ann, ben] = [await team.join('Ann', 'owner'), await team.join('Ben')];
  const crm = makeCrm();
  // The CRM is told of its staff by user id, which differs from the membership and organisation
  // ids the other helpers use.
  const userOf = async ({ api }: Colleague) =>
    ((await (await api.get('/api/v1/me')).json()) as { user: { id: string } }).user.id;
  crm.employ(await userOf(ann), 'owner');
  crm.employ(await userOf(ben), 'staff');
  // One client owes money and two share a name. Just the second Clara has a note, so its text
  // later proves which of them was opened.
  crm.addInvoice(crm.addClient('Helen Ashworth', 'helen@mail.example'));
  crm.addClient('Clara Weiss', 'clara@one.example');
  crm.addNote(crm.addClient('Clara Weiss', 'clara@two.example'), 'The bell does not work.');
  makeMailbox(ann.organizationId);
  await ann.api.patch('/api/v1/ketto-ai', { data: { enabled: true } });
  // Checked at once, since without the link none of the cards below could appear.
  expect((await ann.api.put('/api/v1/crm-link', { data: crm.link() })).ok()).toBe(true);

  const page = await openSibbo(ann);
  await expect(sheet(page).getByText('£1,200.00 overdue')).toBeVisible();
  await press(page, 'Remind: £1,200.00 overdue');
  const money = sheet(page).getByRole('region', { name: 'Money owed' });
  await expect(money).toContainText('1 client late');
  const reminder = sheet(page).getByRole('region', { name: 'Email to Helen Ashworth' });
  await expect(reminder).toContainText('INV-7');
  await reminder.getByRole('button', { name: 'Send' }).click();
  // Either text will do: the reminder may still be waiting or have left by the time it is read.
  await expect(reminder).toContainText(/Goes out in|Email sent/);

  await ask(page, 'Tell me about Clara Weiss');
  await expect(sheet(page).getByRole('group', { name: 'Which one?' })).toBeVisible();
  // The address in the button is what tells the two namesakes apart.
  await press(page, 'Clara Weiss (clara@two.example)');
  await expect(sheet(page).getByRole('region', { name: 'Clara Weiss', exact: true })).toContainText(
    'The bell does not work.',
  );
  await expectAccessible(page);

  // Whoever may not see money there has no button for it, and gets no card.
  const his = await openSibbo(ben);
  // Waits for a button Ben does get. Without that, the count of zero on the next line could pass
  // just because the dialog had not loaded yet.
  await expect(sheet(his).getByRole('button', { name: 'Sum up my inbox' })).toBeVisible();
  await expect(sheet(his).getByRole('button', { name: 'Who owes us?' })).toHaveCount(0);
  // Asking in words must not get round the missing button: the answer names his role, and no
  // amount in pounds appears anywhere in the dialog.
  await ask(his, 'Who owes us?');
  await expect(sheet(his).getByText('Your role in Halvo CRM does not show that.')).toBeVisible();
  await expect(sheet(his)).not.toContainText('£');
});
