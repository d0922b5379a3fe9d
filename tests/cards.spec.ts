/** What a conversation decides, ticks off and plans on its cards. */
import { readFileSync } from 'node:fs';
import type { Page } from '@playwright/test';
import { write } from '#server/core/database.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { draftMeetingTasks, postMeetingTasks } from '#server/domains/work/public/meeting-tasks.ts';
import type { ApprovalType } from '#shared/records/approvals.ts';
import { expectAccessible } from './support/accessible.ts';
import { loseAnswers } from './support/lose-answers.ts';
import { type Colleague, expect, test } from './support/test.ts';

/**
 * Playwright heeds "exact" for strings and ignores it for patterns, which therefore bring their
 * own ^ and $ where the whole name counts.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true });
/**
 * Here a part of the name is enough, unlike for buttons.
 */
const sheet = (page: Page, name: string) => page.getByRole('dialog', { name });

/**
 * Filling replaces what the box held, so a command can be given again without clearing first. A
 * text that begins with a slash command opens a sheet on Enter in these tests, instead of going
 * out as a message.
 */
async function type(page: Page, text: string) {
  const box = page.getByRole('form', { name: /^Message/ }).getByRole('textbox');
  await box.fill(text);
  await box.press('Enter');
}

/**
 * Makes the conversation directly on the server, then opens it for everybody at once. The id comes
 * back after the last page has loaded, so nobody misses what is posted next.
 */
function openAll(people: readonly Colleague[], name: string) {
  const id = makeConversation(people, { name });
  return Promise.all(people.map(({ page }) => page.goto(`/app/chat/${id}`))).then(() => id);
}

test('/poll asks, three people vote, and an answer that got lost makes no second poll', async ({ team }) => {
  const people = [await team.join('Ann'), await team.join('Ben'), await team.join('Cleo')];
  const [ann, ben, cleo] = people.map(({ page }) => page) as [Page, Page, Page];
  const id = await openAll(people, 'lunch');
  await type(ann, '/poll Lunch where? Pizza, Sushi | Tacos');
  const dialog = sheet(ann, 'New poll');
  // The question ends at its question mark, and both the comma and the bar part the answers:
  // "Pizza, Sushi | Tacos" fills three fields.
  await expect(dialog.getByLabel(/^Answer \d$/)).toHaveCount(3);
  await dialog.getByLabel('People may choose more than one answer').check();
  await expectAccessible(ann);

  // It arrives, and nobody hears of it.
  const posting = `**/conversations/${id}/messages`;
  await loseAnswers(ann, posting);
  await button(ann, 'Send poll').click();
  await expect(dialog.getByRole('alert')).toContainText('Could not reach');
  // Without this the answer to the second sending would be lost too, and the dialog would not
  // close.
  await ann.unroute(posting);
  // Closed and begun again, it is still the same one.
  await button(ann, 'Cancel').click();
  await type(ann, '/poll Lunch where? Pizza, Sushi | Tacos');
  await expect(dialog).toContainText('You began this earlier.');
  await button(ann, 'Send poll').click();
  await expect(dialog).toBeHidden();

  // The number of votes is part of the button's name and changes while people vote, so the pattern
  // leaves it open.
  for (const page of [ann, ben, cleo]) await button(page, /^Pizza: \d votes?$/).click();
  for (const page of [ann, ben]) await button(page, /^Sushi: \d votes?$/).click();
  await button(ann, /^Tacos: \d votes?$/).click();
  const poll = cleo.getByRole('article', { name: 'Poll: Lunch where?' });
  // Counted on the page of somebody who did not send it: the lost attempt did reach the server,
  // and the second one may not add another poll beside it.
  await expect(poll).toHaveCount(1);
  // Shares are of the people who voted, not of the votes. Three people gave six votes: Pizza has 3
  // of 3, which is 100%, Sushi 2 of 3, rounded to 67%, and Tacos 1 of 3, which is 33%. Shares of
  // the votes would begin at 50%.
  await expect(poll.getByRole('button')).toHaveText([/100% · 3/, /67% · 2/, /33% · 1/]);
  await button(ann, 'Close poll').click();
  await expect(poll).toContainText('3 people voted · Several answers · Closed');
  // Closing ends the use of the button that was pressed. Focus goes to the card, so that somebody
  // at the keyboard keeps their place.
  await expect(ann.getByRole('article', { name: 'Poll: Lunch where?' })).toBeFocused();
});

/**
 * The newest request on the page. A locator looks anew at each use, so it follows the card through
 * its versions.
 */
const request = (page: Page) => page.getByRole('article', { name: /^Approval: / }).last();

test('a purchase is changed, sent again and approved', async ({ team }) => {
  const people = [await team.join('Ann'), await team.join('Ben')];
  const [ann, ben] = people.map(({ page }) => page) as [Page, Page];
  await openAll(people, 'shop');
  await type(ann, '/approval New ladder');
  const asking = sheet(ann, 'Ask for approval');
  await asking.getByLabel('What is it for?').selectOption('Budget or purchase');
  // Three decimals are refused, while "1,234.5" below is accepted with its comma for thousands. It
  // is shown as CA$1,234.50 and comes back for editing as 1234.50, without the comma.
  await asking.getByLabel('Amount').fill('12.345');
  await asking.getByLabel('What and why').fill('The old one is bent.');
  await asking.getByLabel('Ben').check();
  await button(ann, 'Send request').click();
  await expect(asking.getByRole('alert')).toHaveText('Amount must be an amount.');
  await asking.getByLabel('Amount').fill('1,234.5');
  await expectAccessible(ann);
  await button(ann, 'Send request').click();

  await expect(request(ben)).toContainText('CA$1,234.50');
  await request(ben).getByRole('button', { name: 'Ask for changes' }).click();
  await sheet(ben, 'Ask for changes').getByLabel('What should change?').fill('Which one?');
  // The card and the sheet have buttons of the same name, so the search stays inside the sheet.
  // The same goes for "Decline" further down.
  await sheet(ben, 'Ask for changes').getByRole('button', { name: 'Ask for changes' }).click();
  await expect(request(ann)).toContainText('Changes asked');
  // He writes about the first version, while she makes another one.
  await request(ben).getByRole('button', { name: 'Decline' }).click();
  // This sheet stays open while Ann sends the second version, so what Ben confirms later is still
  // an answer to the first.
  const declining = sheet(ben, 'Decline this request');
  await declining.getByLabel('Why are you declining?').fill('Too dear.');
  await request(ann).getByRole('button', { name: 'Edit and send again' }).click();
  const again = sheet(ann, 'Edit and send again');
  await expect(again.getByLabel('Amount')).toHaveValue('1234.50');
  await again.getByLabel('What and why').fill('The folding one.');
  await button(ann, 'Send again').click();
  // Waits until the second version stands before Ben sends his refusal. Otherwise the refusal
  // could arrive first and be valid.
  await expect(request(ann)).toContainText('Waiting for Ben');
  await declining.getByRole('button', { name: 'Decline' }).click();
  await expect(ben.getByText(/has changed since you opened it/)).toBeVisible();
  // The outdated refusal changed nothing, so he can leave the sheet and still approve version 2
  // from the card.
  await declining.getByRole('button', { name: 'Back' }).click();
  await request(ben).getByText('History').click();
  await expect(request(ben)).toContainText('Sent again with changes (version 2)');
  await request(ben).getByRole('button', { name: 'Approve' }).click();
  // The word may stand on the card more than once, for example in its history, and an expectation
  // on several matches would fail.
  await expect(request(ann).getByText('Approved').first()).toBeVisible();
  await expect(request(ben)).toBeFocused();
  await expectAccessible(ben);
});

test('other dates are suggested and taken over, and the record has it all', async ({ team }) => {
  const people = [await team.join('Ann'), await team.join('Ben')];
  const [ann, ben] = people.map(({ page }) => page) as [Page, Page];
  await openAll(people, 'leave');
  await type(ann, '/approval Autumn');
  const asking = sheet(ann, 'Ask for approval');
  // No type is chosen here: the sheet opens on one that asks for a first and a last day.
  await asking.getByLabel('First day').fill('2026-11-03');
  await asking.getByLabel('Last day').fill('2026-11-05');
  await asking.getByLabel('Ben').check();
  await button(ann, 'Send request').click();
  await request(ben).getByRole('button', { name: 'Suggest other dates' }).click();
  const dates = sheet(ben, 'Suggest other dates');
  // The last day goes first, so that the range is not upside down on the way. With the first day
  // moved to November 10 while the last was still November 5, it would end before it began.
  await dates.getByLabel('Last day').fill('2026-11-12');
  await dates.getByLabel('First day').fill('2026-11-10');
  await button(ben, 'Suggest these dates').click();
  await expect(request(ann)).toContainText('Other dates suggested');
  await expect(request(ann).getByText('Ben suggests Nov 10, 2026 to Nov 12, 2026').first()).toBeVisible();

  await ann.goto('/app/approvals?tab=requests');
  const row = ann.getByRole('listitem').filter({ hasText: 'Autumn' });
  await expect(row).toContainText('New dates suggested');
  await expectAccessible(ann);
  await row.getByRole('button', { name: 'Details of Autumn' }).click();
  await expect(sheet(ann, 'Autumn')).toContainText('Ben suggested Nov 10, 2026 to Nov 12, 2026.');
  await expectAccessible(ann);
  await sheet(ann, 'Autumn').getByRole('link', { name: 'Open in chat' }).click();
  // Ben has already agreed to the dates by suggesting them, so her accepting them approves the
  // request without another round.
  await button(ann, 'Accept these dates').click();
  await expect(request(ben).getByText('Approved').first()).toBeVisible();

  await ann.goto('/app/approvals?tab=requests');
  // The wait begins before the click and is awaited after it, because a download that starts at
  // once would otherwise be missed.
  const download = ann.waitForEvent('download');
  await ann.getByRole('link', { name: 'Download spreadsheet' }).click();
  const text = readFileSync(await (await download).path(), 'utf8');
  // A dot does not match a line break, so both dates must stand in the same row as "Autumn". They
  // are the suggested ones, not November 3 to 5, which she first asked for.
  expect(text).toMatch(/Autumn.*2026-11-10,2026-11-12/);
});

test('the last step ticks a meeting’s task on everybody’s page, and a refused tick goes back', async ({
  team,
}) => {
  const people = [await team.join('Ann'), await team.join('Ben')] as const;
  const [ann, ben] = people;
  const { organizationId, membershipId: hostId } = ann;
  const id = makeConversation(people, { name: 'monday' });
  const meeting = { id: crypto.randomUUID(), organizationId, hostId, at: '2026-11-02T09:00:00.000Z' };
  write(() => {
    // One step is done and one is open, so a single tick completes the task. That gives "1 of 2
    // done" on the card before anybody clicks.
    const steps = [
      { text: 'Ask Cleo', done: true },
      { text: 'Order it', dueOn: '2026-11-04' },
    ];
    // The drafts are made first and posted next, tied together by the same meeting. Both happen
    // within one write.
    draftMeetingTasks(meeting, [{ title: 'Buy tea', assigneeId: ann.membershipId, steps }]);
    postMeetingTasks(meeting, id);
  });
  for (const { page } of people) await page.goto(`/app/chat/${id}`);
  const card = ben.page.getByRole('article', { name: 'Tasks from the meeting' });
  await expect(card).toContainText('Mon, Nov 2');
  await expect(card).toContainText('1 of 2 done');
  const step = ann.page.getByRole('checkbox', { name: 'Order it' });
  // The page gets a failure straight from the route and the server hears nothing, so Ben's card
  // cannot change from this attempt.
  await ann.page.route('**/tasks/**', (route) => route.fulfill({ status: 500, json: {} }));
  // A plain click, because check() also demands that the box is ticked afterwards, and this tick
  // is meant to be taken back.
  await step.click();
  await expect(ann.page.getByRole('status').getByText('Something went wrong.')).toBeVisible();
  await expect(step).not.toBeChecked();
  await ann.page.unroute('**/tasks/**');
  await step.click();
  // Ann ticked a step, yet what Ben sees ticked is the task itself. It follows from its last open
  // step, and its name now offers the way back.
  await expect(card.getByRole('checkbox', { name: 'Mark Buy tea not done' })).toBeChecked();
  await expectAccessible(ben.page);
});

test('a calendar is connected from chat, and an event is made and shown there', async ({ team }) => {
  const people = [await team.join('Ann'), await team.join('Ben')];
  const [ann] = people.map(({ page }) => page) as [Page];
  const id = await openAll(people, 'visits');
  await type(ann, '/calendar new Site visit');
  await button(ann, 'Connect Google Calendar').click();
  await ann.getByLabel('Email address').fill('ann@cal.example');
  await button(ann, 'Allow').click();
  await expect(ann.getByRole('status').getByText('Calendar connected')).toBeVisible();
  await expectAccessible(ann);

  await ann.goto(`/app/chat/${id}`);
  // The command is given again now that a calendar is connected, and this time the sheet asks for
  // the event's day and hours.
  await type(ann, '/calendar new Site visit');
  const dialog = sheet(ann, 'Google Calendar');
  // "Day" and "To" are short enough to be part of other labels, so these two must match in full.
  await dialog.getByLabel('Day', { exact: true }).fill('2027-11-03');
  await dialog.getByLabel('From').fill('14:00');
  await dialog.getByLabel('To', { exact: true }).fill('15:00');
  await dialog.getByLabel('Ben').check();
  await expectAccessible(ann);
  await button(ann, 'Make the event').click();
  // Ben is the one person invited. Ann, who makes the event, does not count.
  await expect(ann.getByText('Event made. 1 person was invited by Google.')).toBeVisible();
  await expect(ann.getByRole('listitem').filter({ hasText: '📅 Site visit' })).toContainText('GMT');
});

test('Owners add a type of their own, and people ask for it', async ({ team }) => {
  const { page, api } = await team.join('Ann', 'owner');
  await team.join('Ben');
  await page.goto('/app/approval-types');
  // Leave is switched on to begin with, so this click switches it off.
  await page.getByRole('checkbox', { name: /Leave/ }).click();
  await expect(page.getByRole('checkbox', { name: /Leave/ })).not.toBeChecked();
  await button(page, 'Add a type').click();
  const editor = sheet(page, 'Add a type');
  await editor.getByLabel('Name of the type').fill('Uniform');
  await editor.getByLabel('Field 1 name').fill('Size');
  await editor.getByLabel('Kind').selectOption('Choice from a list');
  // One choice to a line, so this makes two, S and M.
  await editor.getByLabel('Choices').fill('S\nM');
  await expectAccessible(page);
  await button(page, 'Save').click();
  await expect(page.getByRole('listitem').filter({ hasText: 'Uniform' })).toContainText('1 field');
  await expectAccessible(page);

  // Two change it at once.
  await button(page, 'Edit Uniform').click();
  // The sheet was opened before the rule changes below, so it still holds the old rule when it is
  // saved.
  await sheet(page, 'Edit Uniform').getByLabel('Name of the type').fill('Work clothes');
  const { data } = (await (await api.get('/api/v1/approval-types')).json()) as { data: ApprovalType[] };
  // If the type is not found, the id is undefined, the address leads nowhere, and the check on the
  // next line fails instead of the lookup.
  const { id } = data.find(({ name }) => name === 'Uniform') ?? {};
  expect((await api.patch(`/api/v1/approval-types/${id}`, { data: { rule: 'all' } })).ok()).toBe(true);
  await button(page, 'Save').click();
  // Both changes must have survived: the name from the sheet and the rule that was set meanwhile.
  // Had saving sent the old rule along, this text would be missing.
  await expect(page.getByRole('listitem').filter({ hasText: 'Work clothes' })).toContainText(
    'all must approve',
  );
});
