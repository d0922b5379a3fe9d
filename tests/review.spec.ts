/** What waits for a decision: settled with one press, and taken back with one more. */
import { write } from '#server/core/database.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import { putAiDraft } from '#server/domains/tickets/public/drafting.ts';
import { addTestMessage, makeTicket } from '#server/domains/tickets/public/testing.ts';
import type { Ticket } from '#shared/records/tickets.ts';
import { expectAccessible } from './support/accessible.ts';
import { expect, test } from './support/test.ts';

test('thank-yous are done with one press, and put back with one more', async ({ team }) => {
  const ann = await team.join('Ann', 'owner');
  const { page, api, organizationId, membershipId } = ann;
  await api.patch('/api/v1/ketto-ai', { data: { enabled: true } });
  // Makes a ticket of Ann's on which she has answered and the customer wrote last. The order of
  // the two messages matters, since it is the closing words that are judged.
  const says = (customerName: string, text: string) => {
    const id = makeTicket(organizationId, {
      customerName,
      subject: `From ${customerName}`,
      assigneeId: membershipId,
    });
    addTestMessage(id, { kind: 'out', text: 'We come on Tuesday.', authorId: membershipId });
    addTestMessage(id, { text });
    return id;
  };
  const ids = [
    says('Tom Hill', 'Thanks!'),
    says('Kim Grey', 'Perfect, thank you Ann.'),
    says('Eve Moss', 'Merci !'),
  ];
  // Begins with thanks too, but still reports a fault, so it must stay out of the three.
  const leaking = says('Max Berg', 'Thanks, but it still leaks');
  // Promise.all keeps the order of its input, so the fourth status belongs to the leaking ticket
  // whichever answer arrives first.
  const statuses = () =>
    Promise.all(
      [...ids, leaking].map(
        async (id) => ((await (await api.get(`/api/v1/tickets/${id}`)).json()) as Ticket).status,
      ),
    );

  await page.goto('/app/activity');
  await page.getByRole('link', { name: 'Halvo Qimo 3 ready to review on your tickets' }).click();
  const row = page.getByRole('button', { name: '3 messages look finished' });
  await row.focus();
  await page.keyboard.press('Enter');
  const panel = page.getByRole('region', { name: '3 messages look finished' });
  await expect(panel.getByRole('heading', { name: '3 messages look finished' })).toBeFocused();
  await panel.getByRole('button', { name: 'Why' }).first().click();
  await expectAccessible(page);
  // The answer to the first attempt gets lost.
  let tries = 0;
  // The first request reaches the server and just its answer is dropped. The test presses the
  // button once, so the page must repeat the request by itself, and the repeat must still report
  // three tickets done.
  await page.route('**/tickets/bulk', async (route) => {
    tries += 1;
    if (tries > 1) return route.fallback();
    await route.fetch();
    return route.abort();
  });
  await panel.getByRole('button', { name: 'Mark 3 tickets done' }).click();
  // The name is given without its number, so the region is still found when the count in its
  // heading changes.
  const list = page.getByRole('region', { name: 'messages look finished' });
  await expect(list.getByText('3 tickets marked done.')).toBeVisible();
  await expect(list.getByText('All done here.')).toBeVisible();
  await expect(row).toBeHidden();
  expect(await statuses()).toEqual(['done', 'done', 'done', 'needs_reply']);
  // Also once the next review has nothing of the kind.
  await page.getByRole('button', { name: 'Refresh' }).click();
  // The refresh has just brought a review without these tickets, yet the settled list must still
  // be there to offer its Undo.
  await list.getByRole('button', { name: 'Undo' }).click();
  await expect(list.getByText('3 tickets put back.')).toBeVisible();
  expect(await statuses()).toEqual(['needs_reply', 'needs_reply', 'needs_reply', 'needs_reply']);
  await expect(row).toBeVisible();
  // Closing the list hands focus back to the row that opened it, which is there again now that the
  // tickets wait once more.
  await page.keyboard.press('Escape');
  await expect(list).toBeHidden();
  await expect(row).toBeFocused();
});

test('what somebody changes in a draft stays, whatever becomes of the list', async ({ team }) => {
  const ann = await team.join('Ann', 'owner');
  const { page, api, organizationId } = ann;
  await api.patch('/api/v1/ketto-ai', { data: { enabled: true } });
  const mailboxId = makeMailbox(organizationId);
  const id = makeTicket(organizationId, { mailboxId });
  // Shared by both calls to putAiDraft, so that the text and these fields stay equal and seenRow
  // alone tells the two drafts apart.
  const draft = { noReply: false, confident: true, clientRecords: false, savedReply: null, checks: [] };
  write(() => putAiDraft(id, { ...draft, text: 'Your refund is attached.', seenRow: 1e15 }, {}));
  await page.goto('/app/ketto-ai?open=drafts');
  const panel = page.getByRole('region', { name: /prepared/ });
  await expect(panel.getByText('(no client is linked)')).toBeVisible();
  // The text speaks of an attachment and the draft has none, which the panel has to point out.
  await expect(panel.getByText('The draft mentions an attachment.')).toBeVisible();
  await panel.getByRole('button', { name: 'Change' }).click();
  const box = panel.getByRole('textbox', { name: 'Your email' });
  await box.fill('We come on Friday.');
  // Leaves the box without saving; the changed words must last through what follows.
  await page.keyboard.press('Escape');
  // The next reading of the review fails, once. The panel and the words in it have to survive that
  // as well as the new list after it.
  await page.route('**/ketto-ai/review?*', (route) => route.abort(), { times: 1 });
  await page.getByRole('button', { name: 'Refresh' }).click();
  // The customer writes again, which makes it a draft that needs a person.
  write(() => putAiDraft(id, { ...draft, text: 'Your refund is attached.', seenRow: 0 }, {}));
  // A single refresh may still fail or come too early, so pressing and looking are repeated
  // together. The short timeout ends one look after two seconds, leaving time for another press.
  await expect(async () => {
    await page.getByRole('button', { name: 'Refresh' }).click();
    await expect(page.getByRole('tab', { name: 'Needs a decision, 1 item' })).toBeVisible({ timeout: 2000 });
  }).toPass();
  // The draft has moved to another group, but the panel stays open with the person's own words,
  // not the prepared text.
  await expect(panel).toBeVisible();
  await expect(box).toHaveValue('We come on Friday.');
});

test('on Monday a manager finds the week’s check-in, and drafts an answer from it', async ({
  server,
  team,
}) => {
  // Two roles are needed: the owner switches the feature on, and the manager is the one who finds
  // the check-in.
  const ann = await team.join('Ann', 'owner');
  const mia = await team.join('Mia', 'manager');
  const { page, organizationId } = mia;
  await ann.api.patch('/api/v1/ketto-ai', { data: { enabled: true } });
  makeTicket(organizationId, { mailboxId: makeMailbox(organizationId), customerName: 'Tom Hill' });
  // The date moves to the next Monday and a week beyond. On a Wednesday (8 - 3) % 7 gives 5 days,
  // on a Monday the 0 becomes 7, and seven more are added, so the result lies 8 to 14 days ahead.
  const monday = new Date();
  // Later than any other test has moved this server's clock: until then its next look at the week waits.
  monday.setUTCDate(monday.getUTCDate() + ((8 - monday.getUTCDay()) % 7 || 7) + 7);
  // One minute past seven in UTC, so the outcome does not hang on the time zone of the machine.
  monday.setUTCHours(7, 1, 0, 0);
  // The clock takes a distance in milliseconds, not a date. It moves the server's time; the
  // browser keeps its own.
  server.moveClock(monday.getTime() - Date.now());
  await page.goto('/app/activity');
  await page.getByRole('button', { name: 'Your weekly check-in is ready' }).click();
  await expect(page.getByRole('region', { name: '2 suggestions from the weekly check-in' })).toBeVisible();
  await page.getByText('Weekly recap').click();
  const recap = page.getByRole('group').filter({ hasText: 'Weekly recap' });
  // The single ticket made above is the one counted here.
  await expect(recap.getByText('1 ticket needs a reply')).toBeVisible();
  await expectAccessible(page);
  await recap.getByRole('button', { name: 'Draft a reply' }).click();
  // Drafting waits for Mia's permission first; the draft follows once she has given it.
  await page.getByRole('button', { name: 'Allow' }).click();
  await expect(page.getByText('Draft ready on the ticket. Check it before sending.')).toBeVisible();
  await expect(page.getByRole('form', { name: 'Reply draft' })).toBeVisible();
});
