/** Saying what should happen to tickets, from the first words to Undo. */
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';
import { startAiEngine } from '#server/outside/ai-engine/ai-engine.ts';
import type { Ticket } from '#shared/records/tickets.ts';
import { expectAccessible } from './support/accessible.ts';
import { ownServer } from './support/own-server.ts';
import { expect, test } from './support/test.ts';

test('one sentence finds the tickets, one press changes them, and one puts them back', async ({ team }) => {
  const ann = await team.join('Ann', 'owner');
  const ben = await team.join('Ben');
  const { page, organizationId } = ben;
  await ann.api.patch('/api/v1/ketto-ai', { data: { enabled: true } });
  // Whoever switches it on has allowed it, and may take that back.
  await ann.api.put('/api/v1/ketto-ai/consent', { data: { agree: false } });
  // Gives the tickets different senders at one domain: “Late delivery” becomes “late.delivery”
  // before the @. “Everything from Lakeside” is thus a matter of the domain and not of one sender.
  const from = (customerName: string, subject: string, more = {}) =>
    makeTicket(organizationId, {
      customerName,
      customerEmail: `${subject.toLowerCase().replaceAll(' ', '.')}@lakeside.example`,
      subject,
      ...more,
    });
  const spared = from('Tom Hill', 'Where is my order');
  const waiting = from('Kim Grey', 'Late delivery', { status: 'waiting', waitingOn: 'customer' });
  const writing = from('Eve Moss', 'Wrong parts');
  // Must not be found: there are four tickets, and three may match.
  makeTicket(organizationId, { customerEmail: 'other@elsewhere.example', subject: 'Another matter' });
  const read = async (id: string) => (await (await ann.api.get(`/api/v1/tickets/${id}`)).json()) as Ticket;

  await page.goto('/app/inbox?who=all');
  await page.getByRole('button', { name: 'Ask Halvo Qimo' }).click();
  const dialog = page.getByRole('dialog', { name: 'Ask Halvo Qimo' });
  await dialog.getByRole('textbox').fill('mark everything from Lakeside done');
  await page.keyboard.press('Enter');
  await page
    .getByRole('dialog', { name: 'Allow Halvo Qimo to work for you?' })
    .getByText('Allow', { exact: true })
    .click();
  // It goes on by itself.
  await expect(dialog.getByText('These 3 tickets match.')).toBeVisible();
  await expectAccessible(page);
  // Three matched and this one is taken out, so the button offers 2. The colleague's change then
  // holds back another, and 1 is left to be changed.
  await dialog.getByRole('checkbox', { name: 'Tom Hill' }).uncheck();
  // A colleague gets in between, as a customer's new e-mail does.
  await ann.api.patch(`/api/v1/tickets/${writing}`, { data: { priority: 'high' } });
  // The answer to the first attempt gets lost.
  let lost = 0;
  await page.route('**/tickets/bulk', async (route) => {
    // The first request does reach the server, which does its work, but the page hears of a
    // failure. Nobody presses again, so the page repeats the request by itself, and `fallback`
    // lets that one through. The repeat must still report 1 ticket changed, though the work was
    // done before.
    lost += 1;
    if (lost > 1) return route.fallback();
    await route.fetch();
    return route.abort();
  });
  await dialog.getByRole('button', { name: 'Mark 2 tickets done' }).click();
  await expect(dialog.getByText('Done: 1 ticket changed.')).toBeVisible();
  await expect(dialog.getByText('1 ticket left as they were:')).toContainText(
    'Somebody has changed it since.',
  );
  expect((await read(waiting)).status).toBe('done');
  expect((await read(spared)).status).toBe('needs_reply');

  // Whoever closes the dialog keeps the Undo.
  await page.keyboard.press('Escape');
  await expect(dialog).toBeHidden();
  await page.getByRole('button', { name: 'Undo' }).click();
  await expect(page.getByText('Put back: 1 ticket as they were.')).toBeVisible();
  // Undo restores more than the status: whom the ticket waits for has to come back too.
  expect(await read(waiting)).toMatchObject({ status: 'waiting', waitingOn: { kind: 'customer' } });
});

test('picked tickets go to whoever answered their senders before', async ({ team }) => {
  const ann = await team.join('Ann', 'owner');
  const ben = await team.join('Ben Ross');
  const { page, organizationId } = ann;
  await ann.api.patch('/api/v1/ketto-ai', { data: { enabled: true } });
  // Ben's answer in this finished ticket is what the suggestion rests on. Neither it nor the two
  // below name a customer, so they get whatever sender the helper fills in.
  makeTicket(organizationId, { status: 'done' }, { kind: 'out', authorId: ben.membershipId });
  const ids = [1, 2].map(() => makeTicket(organizationId));
  await page.goto('/app/inbox?who=all');
  await page.getByRole('button', { name: 'Select', exact: true }).click();
  // Picks up the two new tickets and not the finished one, so the dialog speaks of 2.
  await page.getByRole('button', { name: 'Select all' }).click();
  await page.getByRole('button', { name: 'Ask Halvo Qimo about these' }).click();
  const dialog = page.getByRole('dialog');
  await expect(dialog.getByLabel('What should happen to these 2 tickets?')).toBeFocused();
  await dialog.getByRole('button', { name: 'Who should take these?' }).click();
  // The suggestion goes by the first name; the button after it says how many tickets go to whom
  // and carries it out.
  await dialog.getByRole('button', { name: 'Give to Ben' }).click();
  await dialog.getByRole('button', { name: 'Give 2 tickets to Ben Ross' }).click();
  await expect(dialog.getByText('Done: 2 tickets changed.')).toBeVisible();
  const { assignee } = (await (await ann.api.get(`/api/v1/tickets/${ids[0]}`)).json()) as Ticket;
  expect(assignee?.name).toBe('Ben Ross');
  await dialog.getByRole('button', { name: 'Undo' }).click();
  await expect(dialog.getByText('Put back: 2 tickets as they were.')).toBeVisible();
});

test('whoever deletes a ticket from its own page can still take it back', async ({ team }) => {
  const { page, api, organizationId } = await team.join('Ann', 'owner');
  await api.patch('/api/v1/ketto-ai', { data: { enabled: true } });
  // Agreed to beforehand, so that the question for permission does not come between the sentence
  // and its answer.
  await api.put('/api/v1/ketto-ai/consent', { data: { agree: true } });
  const id = makeTicket(organizationId);
  await page.goto(`/app/tickets/${id}`);
  await page.getByRole('button', { name: 'Ask Halvo Qimo' }).click();
  const dialog = page.getByRole('dialog');
  await dialog.getByRole('textbox').fill('delete it');
  await page.keyboard.press('Enter');
  await dialog.getByRole('button', { name: 'Delete 1 ticket' }).click();
  // The dialog goes with the ticket.
  await expect(dialog).toBeHidden();
  // With the dialog gone, the Undo has to be offered outside it.
  await page.getByRole('button', { name: 'Undo' }).click();
  await expect(page.getByText('Put back: 1 ticket as they were.')).toBeVisible();
  expect(await (await api.get(`/api/v1/tickets/${id}`)).json()).toMatchObject({ deleted: null });
});

test('reply drafts are written on while the server stops and starts again, each once', async ({
  browser,
  server,
  team,
}) => {
  const ann = await team.join('Ann', 'owner');
  const { organizationId } = ann;
  await ann.api.patch('/api/v1/ketto-ai', { data: { enabled: true } });
  await ann.api.put('/api/v1/ketto-ai/consent', { data: { agree: true } });
  const mailboxId = makeMailbox(organizationId);
  const ids = [1, 2].map((n) => makeTicket(organizationId, { mailboxId, subject: `Late delivery ${n}` }));
  // The slow answers leave time to see the steps in between, and to stop the server while drafts
  // are still being written.
  const engine = await startAiEngine({ slowMs: 1000 });
  // A fixed plan for whatever sentence is typed: one option, a reply to the tickets that the
  // server sent along. Their ids go into the match, which gives the 2 on the button.
  engine.teach('ask', ({ tickets }: { tickets: { id: string }[] }) => ({
    kind: 'do',
    say: 'Answer them',
    options: [
      {
        label: 'Answer them',
        steps: [{ ...nothing, action: 'reply', words: 'we come on Tuesday' }],
        match: { ...everything, ticketIds: tickets.map(({ id }) => id) },
      },
    ],
  }));
  // Hands the instruction back as the draft, so the plan's words, “we come on Tuesday”, can be
  // found again in both tickets.
  engine.teach('ticket', ({ instruction }: { instruction: string }) => ({
    task: 'draft_reply',
    title: '',
    text: instruction,
    points: [],
    category: null,
    priority: null,
    savedReply: null,
    confident: true,
  }));
  // A server of its own, because it gets killed midway. Its environment points it at the slow
  // engine.
  const own = await ownServer(server, browser, [ann], {
    VARNO_AI_URL: engine.address,
    VARNO_AI_MODEL: 'slow',
  });
  const [page] = own.pages;
  await page.goto('/app/inbox?who=all');
  await page.getByRole('button', { name: 'Ask Halvo Qimo' }).click();
  const dialog = page.getByRole('dialog');
  await dialog.getByRole('textbox').fill('answer them that we come on Tuesday');
  await page.keyboard.press('Enter');
  // What is typed meanwhile stays.
  await expect(dialog.getByText('Halvo Qimo is reading your inbox…')).toBeVisible();
  await dialog.getByRole('textbox').fill('and then');
  await dialog.getByRole('button', { name: 'Write 2 reply drafts' }).click();
  await expect(dialog.getByRole('textbox')).toHaveValue('and then');
  await expect(dialog.getByText('Halvo Qimo is writing 2 reply drafts: 0 done, 2 to go.')).toBeVisible();
  // Killed with 0 of 2 done. Nobody presses anything afterwards: the new start must take up the
  // unfinished work, and the open dialog must show how it goes on. The longer timeout below covers
  // the start and the slow answers.
  await own.kill();
  await own.start();
  await expect(
    dialog.getByText('2 reply drafts are ready. Nothing was sent: check each one, then send it.'),
  ).toBeVisible({ timeout: 20_000 });
  await expectAccessible(page);
  await dialog.getByRole('link', { name: 'Check and send them' }).click();
  await expect(dialog).toBeHidden();
  for (const id of ids) {
    const { draft, events } = (await (await page.request.get(`/api/v1/tickets/${id}`)).json()) as Ticket;
    expect(draft?.text).toBe('we come on Tuesday');
    // One event for either ticket: a draft begun again after the stop must not be put down twice.
    expect(events.filter(({ kind }) => kind === 'draft')).toHaveLength(1);
  }
  // The server ends before the engine, so that it does not call one that is gone.
  await own.end();
  await engine.stop();
});

/**
 * The fields of a step that a reply leaves open. It is spread first, and `action` and `words` are
 * added to it.
 */
const nothing = { assigneeId: null, categoryId: null, priority: null, until: null };
/**
 * A match that narrows nothing down. With `ticketIds` added, the list of ids is what decides.
 */
const everything = {
  words: null,
  view: 'all',
  assignee: null,
  mailboxId: null,
  categoryId: null,
  olderThanDays: null,
  newerThanDays: null,
  previous: false,
};
