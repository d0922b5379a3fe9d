/** Halvo Qimo on a ticket: it suggests, and nothing changes or goes out without a press. */
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';
import { type AiEngine, startAiEngine } from '#server/outside/ai-engine/ai-engine.ts';
import { expectAccessible } from './support/accessible.ts';
import { loseAnswers } from './support/lose-answers.ts';
import { test as base, expect } from './support/test.ts';

/**
 * One engine serves all tests of a worker process, so what a test teaches it stays until it is
 * taught anew. Each test therefore teaches what it needs before it presses anything.
 */
const test = base.extend<object, { engine: AiEngine }>({
  engine: [
    async ({}, use) => {
      // What stands before use is the setup, and what follows runs once the worker's tests are
      // over.
      const engine = await startAiEngine();
      await use(engine);
      await engine.stop();
    },
    { scope: 'worker' },
  ],
  serverSettings: [({ engine }, use) => use({ VARNO_AI_URL: engine.address }), { scope: 'worker' }],
});

/**
 * One answer with enough in it for summary, sorting and draft. Its category has to be spelled like
 * the one that the test creates, or there would be nothing to file under.
 */
const answer = {
  title: 'No hot water',
  text: 'She waits for a visit.',
  points: ['The boiler is 17 years old'],
  category: 'Boilers',
  priority: 'high',
  savedReply: null,
  confident: true,
  replyNeeded: true,
};

test('a ticket is summed up, filed and answered with a draft', async ({ team, engine }) => {
  const ann = await team.join('Ann', 'owner');
  const { page, api, organizationId } = ann;
  await api.patch('/api/v1/ketto-ai', { data: { enabled: true } });
  // Whoever switches it on has allowed it, and may take that back.
  await api.put('/api/v1/ketto-ai/consent', { data: { agree: false } });
  // The category exists before the ticket is opened, so the suggestion can point to a real one.
  await api.post('/api/v1/categories', { data: { name: 'Boilers' } });
  const id = makeTicket(organizationId, { mailboxId: makeMailbox(organizationId) });
  // The task is sent back as it was asked, so the same body fits each of the three requests on the
  // ticket.
  engine.teach('ticket', ({ task }: { task: string }) => ({ ...answer, task }));
  await page.goto(`/app/tickets/${id}`);
  const card = page.getByRole('region', { name: 'Halvo Qimo' });
  await card.getByRole('button', { name: 'Summarize' }).click();
  // Consent was taken back above, so the first request has to ask for it. The later presses go
  // through without asking again.
  await page.getByRole('button', { name: 'Allow' }).click();
  await expect(card.getByText('The boiler is 17 years old')).toBeVisible();
  await card.getByRole('button', { name: 'Suggest sorting' }).click();
  await card.getByRole('button', { name: 'File under Boilers' }).click();
  // The button goes once its suggestion is carried out, while the one for the priority stays to be
  // pressed by itself.
  await expect(card.getByRole('button', { name: 'File under Boilers' })).toBeHidden();
  await card.getByRole('button', { name: 'Set priority to high' }).click();
  // After both presses the ticket has the category and the priority that the engine names, so
  // nothing is left to suggest.
  await expect(card.getByText('No change suggested: the category and priority fit.')).toBeVisible();
  await expectAccessible(page);

  // The answer gets lost on its way: the page asks again, and finds the same draft.
  engine.heard.length = 0;
  await loseAnswers(page, '**/ketto-ai', { times: 1 });
  await card.getByRole('button', { name: 'Draft a reply' }).click();
  await card.getByRole('textbox', { name: 'What should it say?' }).fill('We come at ten');
  // The wish is sent with Enter from the text box. Further down the same is done with the button
  // and without a wish.
  await page.keyboard.press('Enter');
  await expect(page.getByText('Draft ready below the email. Check it before sending.')).toBeVisible();
  // The list was emptied just before, so it counts this draft alone. One entry means that the
  // repeated request was met with the draft already made, and the engine was not asked twice.
  expect(engine.heard).toHaveLength(1);
  await expect(page.getByText('Drafted by Halvo Qimo, check before sending')).toBeVisible();

  // A change by hand turns the draft into somebody's own work, and the label says so. What follows
  // depends on this state.
  await page.getByRole('button', { name: 'Change', exact: true }).click();
  await page.getByRole('textbox', { name: 'Your email' }).fill('My own words');
  await page.getByRole('button', { name: 'Save draft' }).click();
  await expect(page.getByText('Halvo Qimo draft, changed')).toBeVisible();
  await card.getByRole('button', { name: 'Draft a reply' }).click();
  await card.getByRole('button', { name: 'Write the draft' }).click();
  // The request stops at the changed draft instead of writing over it, and the next check finds
  // the person's words still in place.
  await expect(card.getByText('This ticket already has a draft someone wrote or changed.')).toBeVisible();
  await expect(page.getByText('My own words')).toBeVisible();
  // The engine now answers by what it is asked. Without replyAnyway it says that no reply is
  // needed and gives the reason as text; with it, the text is the reply itself. So the first press
  // shows "She only says thank you." and the second "You are welcome."
  engine.teach('ticket', ({ task, replyAnyway }: { task: string; replyAnyway: boolean }) => ({
    ...answer,
    task,
    text: replyAnyway ? 'You are welcome.' : 'She only says thank you.',
    replyNeeded: replyAnyway,
  }));
  await card.getByRole('button', { name: 'Replace it with Halvo Qimo’s' }).click();
  await expect(page.getByText('No reply needed: She only says thank you.')).toBeVisible();
  // A second, explicit press is needed to get a reply that the engine thought needless.
  await page.getByRole('button', { name: 'Write a reply anyway' }).click();
  await expect(page.getByText('You are welcome.')).toBeVisible();
});

test('a suggested answer goes into the box, and its writer changes it as they like', async ({
  team,
  engine,
}) => {
  const [ann, ben] = [await team.join('Ann', 'owner'), await team.join('Ben')];
  const { page, api } = ann;
  await api.patch('/api/v1/ketto-ai', { data: { enabled: true, quickReplies: true } });
  // Consent is given ahead here, so no question comes between the chat and its suggestions.
  await api.put('/api/v1/ketto-ai/consent', { data: { agree: true } });
  engine.teach('quick replies', () => ({ replies: ['Sure, see you there'] }));
  const direct = makeConversation([ann, ben], { kind: 'direct' });
  // Each message gets a fresh key, so two with the same text would still be two messages.
  const say = (who: typeof ann, text: string) =>
    who.api.post(`/api/v1/chat/conversations/${direct}/messages`, {
      data: { text, clientKey: crypto.randomUUID() },
    });
  // The two are sent one after the other, so that Ben's question is surely the last word and Ann
  // is the one to answer.
  await say(ann, 'Hello Ben');
  await say(ben, 'Lunch at one?');
  await page.goto(`/app/chat/${direct}`);
  const chips = page.getByRole('group', { name: 'Quick replies' });
  await expect(chips).toBeVisible();
  await expectAccessible(page);
  // Whoever presses at once meant what stood there before.
  await page.waitForTimeout(500);
  // Listening starts before the press, as the request may leave at any moment after it. It is
  // awaited at the very end, when the message has gone out.
  const told = page.waitForRequest('**/outcome');
  await chips.getByRole('button', { name: 'Sure, see you there' }).click();
  const box = page.getByRole('textbox', { name: 'Message Ben' });
  // The press fills the box and puts the cursor there, but sends nothing: the message goes out
  // with the Enter below, after a change.
  await expect(box).toHaveValue('Sure, see you there');
  await expect(box).toBeFocused();
  await expect(chips).toBeHidden();
  await page.keyboard.type('!');
  await page.keyboard.press('Enter');
  // Only these three fields are compared, and the request may carry more.
  expect((await told).postDataJSON()).toMatchObject({ took: 0, how: 'as_is', ended: 'used' });
});

test('a subject and the words of a signature', async ({ team, engine }) => {
  const ann = await team.join('Ann', 'owner');
  const { page, api, organizationId } = ann;
  await api.patch('/api/v1/ketto-ai', { data: { enabled: true } });
  await api.put('/api/v1/ketto-ai/consent', { data: { agree: true } });
  makeMailbox(organizationId);
  // Both answers are taught before the first page opens. The two requests have names of their own,
  // so neither answer can be taken for the other.
  engine.teach('subject', () => ({ subject: 'Your boiler on Tuesday' }));
  engine.teach('signature', () => ({ title: 'Owner', tagline: 'Warm homes', disclaimer: null }));
  await page.goto('/app/inbox');
  await page.getByRole('button', { name: 'New email' }).click();
  // The message is written first, so there is something to find a subject for.
  await page.getByRole('textbox', { name: 'Message' }).fill('We can look at your boiler on Tuesday.');
  await page.getByRole('button', { name: 'Suggest a subject' }).click();
  await expect(page.getByRole('textbox', { name: 'Subject' })).toHaveValue('Your boiler on Tuesday');
  await expectAccessible(page);

  await page.goto('/app/mailboxes');
  await page.getByRole('button', { name: 'Create my signature' }).click();
  await page.getByRole('button', { name: 'Create with Halvo Qimo' }).click();
  await expect(page.getByText('Written with Halvo Qimo')).toBeVisible();
  // The words land in a field that can still be changed, not straight in a finished signature.
  await expect(page.getByRole('textbox', { name: 'A line about the business' })).toHaveValue('Warm homes');
  await expectAccessible(page);
});
