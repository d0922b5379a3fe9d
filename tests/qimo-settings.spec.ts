/** Switching Halvo Qimo on, and letting it set the inbox up and give out tickets. */
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import { type AiEngine, startAiEngine } from '#server/outside/ai-engine/ai-engine.ts';
import type { Ticket, TicketListItem } from '#shared/records/tickets.ts';
import { expectAccessible } from './support/accessible.ts';
import { loseAnswers } from './support/lose-answers.ts';
import { test as base, expect } from './support/test.ts';

/**
 * The same arrangement of engine and server as for tickets, but with a delay of 1500 milliseconds.
 * Without it the states in between, such as the disabled button, could be gone before a check sees
 * them.
 */
const test = base.extend<object, { engine: AiEngine }>({
  engine: [
    async ({}, use) => {
      // So slow that people see what comes first.
      const engine = await startAiEngine({ slowMs: 1500 });
      await use(engine);
      await engine.stop();
    },
    { scope: 'worker' },
  ],
  serverSettings: [
    ({ engine }, use) => use({ VARNO_AI_URL: engine.address, VARNO_AI_MODEL: 'slow' }),
    { scope: 'worker' },
  ],
});

test('an owner describes the business, looks over the setup and applies it once', async ({ team }) => {
  const { page, organizationId } = await team.join('Ann', 'owner');
  makeMailbox(organizationId);
  await page.goto('/app/ketto-ai/settings');
  await expect(page).toHaveTitle(/^Halvo Qimo ·/);
  // The name is matched in part, so it would fit "Halvo Qimo for you" as well. The press comes
  // before that second switch is looked for.
  await page.getByRole('switch', { name: 'Halvo Qimo' }).click();
  await expect(page.getByText('Halvo Qimo is on')).toBeVisible();
  await expect(page.getByRole('switch', { name: 'Halvo Qimo for you' })).toBeChecked();

  // What somebody wrote stays, whatever kind of business they press.
  const about = page.getByRole('textbox', { name: 'Tell Halvo Qimo' });
  await page.getByRole('button', { name: 'Salon and spa' }).click();
  // A press on a kind of business writes a sample text as long as nobody has put in words of their
  // own.
  await expect(about).toHaveValue(/^We run a salon/);
  await about.fill('We clean offices.');
  await page.getByRole('button', { name: 'Cleaning service' }).click();
  await page.reload();
  // The reload shows two things: the second kind did not replace the owner's words, and they were
  // saved without a press on a button.
  await expect(about).toHaveValue('We clean offices.');
  // The first answer about the setup is lost, and the page has to carry on by itself: the test
  // presses just once.
  await loseAnswers(page, '**/ketto-ai/setups', { times: 1 });
  await page.getByRole('button', { name: 'Suggest my setup' }).click();
  await expect(page.getByText('Working out your setup…')).toBeVisible();
  await expect(
    page.getByText('Your categories and rules are ready. Writing saved replies and the welcome reply…'),
  ).toBeVisible();
  // The setup comes in two parts. While the replies are still being written it can be read, but
  // not applied.
  await expect(page.getByRole('button', { name: 'Approve and apply' })).toBeDisabled();
  await page.getByText('Saved replies 3').click();
  // One of three replies is left out, which is why the result further down counts 2 saved replies.
  await page.getByRole('button', { name: 'Leave out Visit is moved' }).click();
  await expect(page.getByText('2 of 3 kept')).toBeVisible();
  await expectAccessible(page);

  await page.getByRole('button', { name: 'Approve and apply' }).click();
  // The page and the dialog have a button of the same name, so the second press is looked for
  // inside the dialog.
  const dialog = page.getByRole('dialog', { name: 'Approve and apply this setup?' });
  await expect(dialog).toContainText('“We got your email” replies will start sending:');
  await dialog.getByRole('button', { name: 'Approve and apply' }).click();
  await expect(page.getByText('Added 5 categories, 5 sorting rules, 2 saved replies')).toBeVisible();
  // Applying a second time must not double anything: what is there already is skipped, and the
  // page says that nothing was new.
  await page.getByRole('button', { name: 'Apply again' }).click();
  await expect(page.getByText('Nothing new to add: Halvo Varno already has all of it.')).toBeVisible();
});

test('a ticket that nobody got goes to whom the customer asks for', async ({ team }) => {
  const ann = await team.join('Ann', 'owner');
  const ben = await team.join('Ben');
  const { page, api, organizationId } = ann;
  const mailboxId = makeMailbox(organizationId);
  await api.patch('/api/v1/ketto-ai', { data: { enabled: true } });
  await page.goto('/app/ketto-ai/settings');
  const field = page.getByRole('textbox', { name: 'Ben' });
  // Typed but not yet saved, so that the change from elsewhere arrives while the field is being
  // worked on.
  await field.fill('Payroll');
  // A colleague saves something of somebody else.
  await api.put('/api/v1/ketto-ai/assign/people', {
    data: { membershipId: ann.membershipId, handles: 'All else' },
  });
  // Ann's new words appear without a reload, so the page did take in the change. Only then does it
  // mean something that Ben's field kept what was typed.
  await expect(page.getByRole('textbox', { name: 'Ann' })).toHaveValue('All else');
  await expect(field).toHaveValue('Payroll');
  // The key goes to the field for Ben, which has had the focus since it was filled.
  await page.keyboard.press('Enter');
  await expect(page.getByText('Saved', { exact: true })).toBeVisible();
  await page.getByRole('checkbox', { name: 'Let Halvo Qimo give out the tickets nobody got' }).check();
  await expect(page.getByText('Halvo Qimo gives out tickets now')).toBeVisible();

  // The text names Ben, and that is the reason which the ticket's history has to give at the end.
  const data = { fromEmail: 'kim@mail.example', subject: 'A question', text: 'Could Ben call me?' };
  expect((await api.post(`/api/v1/mailboxes/${mailboxId}/dev-email`, { data })).ok()).toBe(true);
  // Gives nothing useful until a ticket exists and has an assignee, and then the ticket itself.
  // The poll below can so wait for both with one comparison.
  const assigned = async () => {
    const { data: tickets } = (await (await api.get('/api/v1/tickets')).json()) as { data: TicketListItem[] };
    return tickets[0]?.assignee && tickets[0];
  };
  await expect.poll(assigned).toMatchObject({ assignee: { membershipId: ben.membershipId } });
  // A poll hands no value back, so the ticket is fetched once more for its id.
  const { id } = (await assigned()) as Pick<Ticket, 'id'>;
  await page.goto(`/app/tickets/${id}`);
  await page.getByText('History').click();
  await expect(page.getByText('Halvo Qimo gave it to Ben: the customer asked for them')).toBeVisible();
});
