/** The small things of an evening, each with a press: sums, new tickets, replies, and what it all was worth. */
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';
import { expectAccessible } from './support/accessible.ts';
import { allowSibbo, ask, button, readTicket, sheet, test } from './support/sibbo.ts';
import { expect } from './support/test.ts';

test('sums are checked, and waiting tickets answered one after the other', async ({ team, openFor }) => {
  const ann = await team.join('Ann Lee', 'owner');
  await allowSibbo(ann);
  const mailboxId = makeMailbox(ann.organizationId);
  const make = (subject: string, more = {}) =>
    makeTicket(ann.organizationId, { mailboxId, subject, ...more });
  // The order of these three matters: the sprint shows them as 1, 2 and 3, and the ids are read
  // back in the same order at the end.
  const mine = ['Rosa Diaz', 'Tom Hill', 'Eve Moss'].map((customerName) =>
    make(`From ${customerName}`, { assigneeId: ann.membershipId, customerName }),
  );
  const page = await openFor(ann);
  await page.goto('/app');
  await page.getByRole('button', { name: 'Sibbo', exact: true }).click();

  await button(page, 'Check my numbers').click();
  // 12 times 40 is 480, so the typed 470 is wrong by ten: the list has to say so and show the
  // right sum beside it.
  await sheet(page).getByRole('textbox', { name: 'Type your figures' }).fill('12 x 40 = 470');
  await page.keyboard.press('Enter');
  const sums = sheet(page).getByRole('list', { name: 'Your numbers' });
  // This asks only that the words are in the page, not that they can be seen; the right sum below
  // must be visible.
  await expect(sums.getByText(', not quite')).toBeAttached();
  await expect(sums.getByText('480', { exact: true })).toBeVisible();
  await button(page, 'New chat').click();

  // The second draft takes its time.
  const late = Promise.withResolvers<void>();
  // Counts the requests for a draft. The first passes at once, the second waits for `late`, and
  // the third passes again, so that only the ticket in the middle is still without its draft when
  // it is skipped.
  let asked = 0;
  await page.route('**/sibbo/agent/chat', async (route) => {
    asked += 1;
    if (asked === 2) await late.promise;
    await route.continue();
  });
  await button(page, 'Inbox sprint').click();
  await expect(sheet(page).getByText('1 of 3')).toBeVisible();
  const first = sheet(page).getByRole('region', { name: 'Rosa Diaz' });
  await expect(first.getByText('Hello Rosa,')).toBeVisible();
  await expectAccessible(page);
  await first.getByRole('button', { name: 'Send ✓' }).click();
  await expect(sheet(page).getByText('2 of 3')).toBeVisible();
  await expect(sheet(page).getByText('Sibbo is drafting…')).toBeVisible();
  // The listening starts before the press, or a quick request could slip by. It is awaited only
  // after the held draft is let go, so it may come at either moment.
  const dismissed = page.waitForRequest('**/dismiss');
  await button(page, 'Skip').click();
  // The third ticket has to appear while the second draft is still held: skipping does not wait
  // for an answer.
  await expect(sheet(page).getByText('3 of 3')).toBeVisible();
  late.resolve();
  await dismissed;
  await button(page, 'Send ✓').click();
  const end = sheet(page).getByRole('status').filter({ hasText: 'Inbox zero. You did it!' });
  await expect(end).toBeFocused();
  // A reply that was sent is either still held or already out, depending on how much time has
  // passed. Adding both kinds gives 1 in either case. The skipped ticket in the middle has
  // neither, which makes 1, 0, 1.
  const answered = await Promise.all(
    mine.map(async (id) => {
      const { holds, messages } = await readTicket(page, id);
      return holds.length + messages.filter(({ kind }) => kind === 'out').length;
    }),
  );
  expect(answered).toEqual([1, 0, 1]);
  await page.unroute('**/sibbo/agent/chat');

  await button(page, 'Back').click();
  await button(page, 'Your week with Sibbo').click();
  // Only the two sent replies count, not the skipped one; ten minutes for two makes five for each.
  await expect(sheet(page).getByRole('row', { name: '2 replies sent 10 min' })).toBeVisible();
});

test('new tickets are given out as the person wants it, and the week counts it', async ({
  team,
  openFor,
}) => {
  const ann = await team.join('Ann Lee', 'owner');
  const ben = await team.join('Ben Ray');
  await allowSibbo(ann);
  const mailboxId = makeMailbox(ann.organizationId);
  const make = (subject: string) => makeTicket(ann.organizationId, { mailboxId, subject });
  // The subjects alternate: billing tickets stand at the even places 0 to 6, boiler tickets at the
  // odd places 1 to 7, and the one pushed afterwards at place 8. That makes the nine on the
  // button, and the places are used again below.
  const fresh = [1, 2, 3, 4].flatMap((n) => [make(`Billing ${n}`), make(`Boiler ${n}`)]);
  fresh.push(make('Thank you'));
  const page = await openFor(ann);
  await page.goto('/app');
  await page.getByRole('button', { name: 'Sibbo', exact: true }).click();
  await button(page, 'Review: Sort 9 new tickets').click();
  const plan = sheet(page).getByRole('region', { name: /^Plan for/ });
  await expect(sheet(page).getByText('9 new since last night.')).toBeVisible();
  await expectAccessible(page);
  // Place 6 is "Billing 4". Its number is known only from the server, and the button that leaves
  // it out is found by that number.
  const out = await readTicket(page, fresh[6] ?? '');
  // The plan folds four of its nine rows away, so they are unfolded first; the row to leave out
  // may be among them.
  await plan.getByRole('button', { name: '+ 4 more' }).click();
  await plan.getByRole('button', { name: `Leave out #${out.number}` }).click();
  await expect(plan.getByRole('heading', { name: 'Plan for 8 tickets' })).toBeVisible();
  const change = sheet(page).getByRole('textbox', { name: 'Change the plan' });
  // An answer that never comes takes nothing away.
  await page.route('**/sibbo/agent/chat', (route) => route.fulfill({ status: 500, body: '{}' }), {
    times: 1,
  });
  await change.fill('billing to Ben');
  await button(page, 'Ask Sibbo').click();
  await expect(sheet(page).getByRole('alert')).toBeVisible();
  await expect(plan.getByRole('heading', { name: 'Plan for 8 tickets' })).toBeVisible();
  // The words have to survive the failure, because the next press sends them again without any
  // typing. They leave the box only once an answer has come.
  await expect(change).toHaveValue('billing to Ben');
  await button(page, 'Ask Sibbo').click();
  await expect(change).toHaveValue('');
  // Still eight: a new answer about the billing tickets must not bring back the one that was left
  // out before.
  await expect(plan.getByRole('heading', { name: 'Plan for 8 tickets' })).toBeVisible();
  await expect(sheet(page).getByText('One more still needs a person.')).toBeVisible();
  // What is unticked on a card of its own stays out, too.
  await plan.getByRole('button', { name: 'Review one by one' }).click();
  const another = sheet(page)
    .getByRole('checkbox', { name: /Boiler/ })
    .first();
  // Which boiler ticket comes first is not fixed, so the text around its checkbox is kept. It ends
  // with the subject, by which the ticket is found again further down.
  const unticked = await another.locator('..').innerText();
  await another.uncheck();
  await change.fill('boiler to Ann');
  await button(page, 'Ask Sibbo').click();
  // Nine tickets, less the one left out and the one unticked, make seven. The change asked for in
  // between must not tick the latter again.
  await plan.getByRole('button', { name: 'Do all 7' }).click();
  await expect(plan.getByText('7 tickets updated')).toBeVisible();
  const given = await Promise.all(fresh.map((id) => readTicket(page, id)));
  // One ticket is known by its id, the other by the end of the kept text. No subject here is the
  // ending of another, so exactly these two places become true.
  const isOut = given.map(({ id, subject }) => id === out.id || unticked.endsWith(subject));
  const holders = given.map(({ assignee }) => assignee);
  // Exactly the two that stayed out have nobody; the other seven, "Thank you" among them, must
  // have been given to somebody.
  expect(holders.map((holder) => holder === null)).toEqual(isOut);
  // Places 0, 2 and 4 are "Billing 1" to "Billing 3". Place 6 is missing because that ticket was
  // left out.
  const billing = [0, 2, 4].map((place) => holders[place]?.membershipId);
  expect(billing).toEqual([ben.membershipId, ben.membershipId, ben.membershipId]);

  await button(page, 'Back').click();
  await button(page, 'Your week with Sibbo').click();
  await expect(sheet(page).getByRole('row', { name: '7 tickets sorted 7 min' })).toBeVisible();
  await button(page, '$75.00').click();
  // Seven minutes at $75.00 an hour are 75 × 7 / 60 = 8.75, so this sum rests on the row of seven
  // tickets above.
  await expect(sheet(page).getByText('about $8.75 of your time at $75.00 an hour')).toBeVisible();
  await expectAccessible(page);
  await button(page, 'Back').click();
  await button(page, 'What Sibbo did').click();
  const done = sheet(page).getByRole('region', { name: 'Done by Sibbo for you' });
  await done
    .getByRole('button', { name: /^Undo: .* updated$/ })
    .first()
    .click();
  await expect(done.getByText('Undone')).toBeVisible();
  await expectAccessible(page);
});

test('what is dictated on a ticket becomes a card, and more words another one', async ({ team, openFor }) => {
  const ann = await team.join('Ann Lee', 'owner');
  await allowSibbo(ann);
  const id = makeTicket(ann.organizationId, { mailboxId: makeMailbox(ann.organizationId) });
  const page = await openFor(ann);
  await page.goto(`/app/tickets/${id}`);
  await page.getByRole('button', { name: 'Sibbo', exact: true }).click();
  await button(page, 'Dictate').click();
  await expect(sheet(page).getByText(/^ticket #\d+$/)).toBeVisible();
  const box = sheet(page).getByRole('textbox', { name: 'Say it your way' });
  await box.fill('we come on Monday');
  await button(page, 'Write it').click();
  const card = sheet(page).getByRole('region', { name: 'Reply to Helen Ashworth' });
  // The spoken words come back as a sentence: "we come on Monday" gains a capital letter and a
  // full stop.
  await expect(card.getByText('We come on Monday.')).toBeVisible();
  await expectAccessible(page);
  await button(page, 'Say more').click();
  await expect(box).toBeFocused();
  // Only the new words are typed, into a box that has to have the focus already. The next card
  // must join them to the earlier ones, with the full stop moved behind "nine".
  await box.pressSequentially('at nine');
  await button(page, 'Write it').click();
  await expect(card.getByText('We come on Monday at nine.')).toBeVisible();
  // The longer reply takes the place of the first; two cards for the same person would fail here.
  await expect(card).toHaveCount(1);
  // Too many words at once are refused, and the card stays.
  await button(page, 'Say more').click();
  // Ten characters 79 times make 790, in 237 words. `fill` puts them in at once instead of key by
  // key.
  await box.fill('and so on '.repeat(79));
  await button(page, 'Write it').click();
  await expect(sheet(page).getByRole('alert')).toBeVisible();
  await expect(card).toBeVisible();
  // Whoever looks something up in between finds it again.
  await button(page, 'Back').click();
  await button(page, 'Dictate').click();
  await expect(card.getByText('We come on Monday at nine.')).toBeVisible();
});

test('with a small model people only talk, and words without an answer come back', async ({
  team,
  openFor,
}) => {
  const ann = await team.join('Ann Lee', 'owner');
  await allowSibbo(ann);
  const page = await openFor(ann, '', { VARNO_AI_URL: '', VARNO_AI_SIMPLE: '1' });
  await page.goto('/app');
  await page.getByRole('button', { name: 'Sibbo', exact: true }).click();
  const box = sheet(page).getByRole('textbox', { name: 'Ask Sibbo anything' });
  // Here people talk through another address than the one with "agent" in the other tests. Only
  // the first request fails.
  await page.route('**/sibbo/chat', (route) => route.fulfill({ status: 500, body: '{}' }), { times: 1 });
  await ask(page, '12 x 40 = 470');
  await expect(sheet(page).getByRole('alert')).toBeVisible();
  await expect(box).toHaveValue('12 x 40 = 470');
  // The key goes to whatever has the focus, so this works only if the box has both its words and
  // the focus again after the failure.
  await page.keyboard.press('Enter');
  await expect(sheet(page).getByText('480', { exact: true })).toBeVisible();
  const chat = sheet(page).getByRole('list', { name: 'Your chat with Sibbo' });
  await expect(chat.getByText('12 x 40 = 470', { exact: true })).toHaveCount(2);
  await button(page, 'Give me 3 ideas').click();
  await expect(sheet(page).getByRole('list', { name: 'Ideas' }).getByRole('listitem')).toHaveCount(3);
  await expect(sheet(page).getByText(/^Sample answer, not a real one/)).toBeVisible();
  await expectAccessible(page);
});
