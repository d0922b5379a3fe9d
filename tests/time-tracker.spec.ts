/** Halvo Time beside the names of colleagues, and time off that is answered in chat. Its own pages are the stand-in's. */
import { expectAccessible } from './support/accessible.ts';
import { loseAnswers } from './support/lose-answers.ts';
import { expect, test } from './support/test.ts';

test('an Owner connects Halvo Time, and colleagues see who is on the clock', async ({ team }) => {
  const [olga, ann] = [await team.join('Olga', 'owner'), await team.join('Ann')];
  const { page } = olga;
  // Puts Ann on the clock before anything is connected, so her state has to be fetched by the
  // connection and cannot come from a later event.
  await page.goto(`/halvo-time/${olga.organizationId}/clock`);
  await page.getByRole('button', { name: 'On the clock' }).first().click();
  // The button pressed was simply the first of its name. This makes sure that it was Ann's.
  await expect(page.locator('form')).toContainText('Ann: On the clock');

  await page.goto('/app/integrations');
  await page.getByRole('link', { name: 'Connect Halvo Time' }).click();
  // Going back makes sense only once the other site has loaded, so its button is awaited first.
  await page.getByRole('button', { name: 'Allow' }).waitFor();
  // The page that leads there is not in the way back.
  await page.goBack();
  // Finding this link again shows that one step back was enough. Had the page in between stayed in
  // the history, going back would have landed there.
  await page.getByRole('link', { name: 'Connect Halvo Time' }).click();
  await page.getByRole('button', { name: 'Cancel' }).click();
  await expect(page.getByRole('alert')).toContainText('Allow was not pressed on Halvo Time’s page.');
  await page.getByRole('link', { name: 'Connect Halvo Time' }).click();
  // The options have organization ids as values, so the choice does not depend on how the company
  // is called.
  await page.getByRole('combobox', { name: 'Company' }).selectOption(olga.organizationId);
  await page.getByRole('button', { name: 'Allow' }).click();
  await expect(page.getByText('Halvo Time connected')).toBeVisible();
  // The pattern ends right after the path, so nothing that the other site sent along may be left
  // in the address.
  await expect(page).toHaveURL(/\/app\/integrations$/);
  await expectAccessible(page);

  await page.goto('/app/team');
  // Narrowed to the main part and to Ann's row, as other people may be listed with a state of
  // their own.
  await expect(page.getByRole('main').getByRole('listitem').filter({ hasText: 'Ann' })).toContainText(
    'On the clock',
  );
  const direct = await olga.api.post('/api/v1/chat/direct', { data: { membershipIds: [ann.membershipId] } });
  const { id } = (await direct.json()) as { id: string };
  await page.goto(`/app/chat/${id}`);
  await expect(page.getByRole('main')).toContainText('Direct message · On the clock');
  // Matches for instance "On the clock since 9:05, from Halvo Time". What may follow the minutes
  // is left open, as the time depends on the language.
  await expect(page.getByTitle(/^On the clock since \d+:\d\d.*, from Halvo Time$/)).toBeVisible();

  await ann.page.goto('/app');
  await ann.page.getByRole('button', { name: 'Your account' }).click();
  const clock = ann.page.getByRole('menuitem', { name: 'Open Halvo Time' });
  await expect(clock).toHaveAttribute('href', /\/halvo-time\/.*\/clock$/);
  // Ann joined without the role of Owner. She goes to the address directly, so the refusal has to
  // come from the page itself and not from a missing link.
  await ann.page.goto('/app/connect/halvo-time');
  await expect(ann.page.getByRole('main')).toContainText('Only an Owner or Administrator can connect');
});

test('time off asked for in Halvo Time is approved in chat, and stands approved there', async ({ team }) => {
  const [olga, ann] = [await team.join('Olga', 'owner'), await team.join('Ann')];
  // A second tab in the same context shares Olga's session, and keeps both sides open while the
  // code is carried from one to the other.
  const time = await olga.page.context().newPage();
  await time.goto(`/halvo-time/${olga.organizationId}/connections`);
  const eventsAddress = await time.getByLabel('Events address').inputValue();

  await olga.page.goto('/app/integrations');
  await olga.page.getByLabel('Events address from Halvo Time').fill(eventsAddress);
  // The first code never reaches anybody.
  await loseAnswers(olga.page, '**/api/v1/time-link', { times: 1 });
  const form = olga.page.getByRole('form', { name: 'Connect Halvo Time' });
  // This first press fails, as its answer is lost once. The second press must then yield a code
  // that works, although the server may have made one already.
  await form.getByRole('button', { name: 'Connect' }).click();
  await expect(form.getByRole('alert')).toContainText('Could not reach');
  await form.getByRole('button', { name: 'Connect' }).click();
  const secret = olga.page.getByRole('group', { name: 'Connection code' });
  // Read only now, after the second press, so the code handed over is the one that Olga really
  // sees.
  await time.getByLabel('Connection code').fill(await secret.locator('code').innerText());
  await time.getByRole('button', { name: 'Save' }).click();
  // Her page was not reloaded: it has to notice by itself that the other side saved the code.
  await expect(olga.page.getByText('Events go to')).toBeVisible();

  await time.goto(`/halvo-time/${olga.organizationId}/time-off`);
  await time.getByLabel('Who asks').selectOption('Ann');
  await time.getByLabel('Who approves').selectOption('Olga');
  await time.getByLabel('Title').fill('A week in June');
  // Date fields are filled in the form year-month-day, whatever they display. These two days are a
  // Monday and the Friday after it.
  await time.getByLabel('First day').fill('2027-06-07');
  await time.getByLabel('Last day').fill('2027-06-11');
  await time.getByRole('button', { name: 'Ask' }).click();
  await expect(time.getByText('waiting')).toBeVisible();

  await olga.page.goto('/app/approvals');
  await olga.page.getByText('A week in June').click();
  // The list shows the title too, so the buttons are looked for in the card that has opened.
  const card = olga.page.getByRole('article', { name: 'Approval: A week in June' });
  await card.getByRole('button', { name: 'Approve', exact: true }).click();
  await expect(card).toContainText('Approved');
  // The decision travels from one server to the other after the click, so a single reload could
  // come too early. The whole block is repeated, and the short wait of half a second inside makes
  // it reload soon instead of staring at an old page.
  await expect(async () => {
    await time.reload();
    await expect(time.getByText('approved')).toBeVisible({ timeout: 500 });
  }).toPass();
  // Ann asked, so she finds the request in her own tab and not among those that wait for her.
  await ann.page.goto('/app/approvals?tab=requests');
  await expect(ann.page.getByText('A week in June')).toBeVisible();
});
