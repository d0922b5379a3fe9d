/*
 * Drives the ticket page in real browsers, from one ticket that two colleagues have open to what a
 * reader without rights may do. A test gets its people from the `team` fixture, puts tickets and
 * emails straight into the database through the server's own helpers, and only then opens the
 * page, so that the page loads them as existing data. From there it acts through roles and labels,
 * as a keyboard or screen reader would, and leaves waiting to the retrying expectations. The two
 * locator helpers take a page as argument because one test looks at two pages at once.
 */
import type { Page } from '@playwright/test';
import { write } from '#server/core/database.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import { addMessage } from '#server/domains/tickets/messages/messages.ts';
import { addTestMessage, makeTicket } from '#server/domains/tickets/public/testing.ts';
import { expectAccessible } from './support/accessible.ts';
import { expect, test } from './support/test.ts';

/**
 * Picks the header that holds the level 1 heading, so that other headers on the page cannot match.
 */
const head = (page: Page) => page.locator('header', { has: page.getByRole('heading', { level: 1 }) });
/**
 * Looks inside the Status group, since a name such as Done matches any button whose name contains
 * it.
 */
const statusButton = (page: Page, name: string) =>
  page.getByRole('group', { name: 'Status' }).getByRole('button', { name });

test('a colleague sees at once who has a ticket and where it stands', async ({ team }) => {
  const [ann, ben] = [await team.join('Ann'), await team.join('Ben')];
  const id = makeTicket(ann.organizationId, { subject: 'No hot water' });
  for (const { page } of [ann, ben]) {
    // The wait starts before the page is opened, or a quick answer would be missed. Once it is
    // awaited the page has its event stream, so what a colleague does later can arrive without a
    // reload.
    const stream = page.waitForResponse('**/api/v1/events*');
    await page.goto(`/app/tickets/${id}`);
    await stream;
    await expect(page.getByRole('article', { name: 'Helen Ashworth' })).toContainText(
      'Could someone come today?',
    );
  }
  // The first ticket of a new company has number 1.
  await expect(ben.page).toHaveTitle('#1 No hot water · Halvo Varno');

  // The button goes once it is pressed.
  await ann.page.getByRole('button', { name: 'Take it' }).press('Enter');
  // A pressed button that disappears would drop the focus to the body, and a keyboard user would
  // start again at the top. The region around it has to take the focus.
  await expect(ann.page.getByRole('region', { name: 'Status, person and priority' })).toBeFocused();
  await statusButton(ann.page, 'Waiting').click();
  await ann.page.getByLabel('Waiting on').selectOption('Ben');
  await ann.page.getByLabel('With', { exact: true }).selectOption('Ben');
  // Ben's page is not reloaded after Ann's changes: these expectations retry until the event
  // stream has brought them.
  await expect(head(ben.page)).toContainText('Waiting on you');
  await expect(head(ben.page)).toContainText('With Ben');
  await expect(statusButton(ben.page, 'Waiting')).toHaveAttribute('aria-pressed', 'true');
  await expectAccessible(ben.page);

  await statusButton(ben.page, 'Done').press('Enter');
  // Unlike Take it, this button stays after the press, so the focus has to stay on it.
  await expect(statusButton(ben.page, 'Done')).toBeFocused();
  await expect(head(ann.page)).toContainText('Done');
  // A key shows the people, and gives the ticket to none of them.
  await ann.page.getByLabel('With', { exact: true }).press('ArrowDown');
  // The options carry membership ids as values, so an unchanged value means that the ticket is
  // still Ben's.
  await expect(ann.page.getByLabel('With', { exact: true })).toHaveValue(ben.membershipId);
});

test('a long ticket opens at its newest email, which stays in place while the others come above', async ({
  team,
}) => {
  const { page, organizationId } = await team.join('Ann');
  const id = makeTicket(organizationId);
  // Sixty sentences make an email tall, so that those added above would visibly push the last one
  // down.
  const html = `<p>${'It drips again. '.repeat(60)}</p>`;
  // Counts from 2 because the ticket comes with its first email: 79 more make the 80 that the loop
  // below waits for.
  for (let number = 2; number <= 80; number += 1) addTestMessage(id, { text: `Email ${number}`, html });
  // Returns as soon as the navigation is committed, so that the measuring starts while emails are
  // still missing.
  await page.goto(`/app/tickets/${id}`, { waitUntil: 'commit' });
  const seen = await page.evaluate(async () => {
    // A live collection: its length grows by itself as the page adds articles.
    const emails = document.getElementsByTagName('article');
    // The timeout inside the frame callback resolves after that frame was laid out and painted, so
    // positions read next are those a reader saw.
    const nextFrame = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
    const topOfLast = () => Math.round(emails[emails.length - 1]?.getBoundingClientRect().top ?? 0);
    while (emails.length === 0) await nextFrame();
    // Somebody scrolls before all are there.
    dispatchEvent(new Event('wheel'));
    scrollBy({ top: -100, behavior: 'instant' });
    // Read after the scroll, so that the deliberate 100 pixels do not count as movement.
    const [first, before] = [emails.length, topOfLast()];
    // The height differs in each round, 1px, 2px and so on, so each frame brings a real change of
    // style.
    for (let frame = 1; emails.length < 80; frame += 1) {
      // As a banner would that comes just then. Browsers do not hold the page in place in such a frame.
      document.documentElement.style.minBlockSize = `${frame}px`;
      await nextFrame();
    }
    return { first, moved: topOfLast() - before };
  });
  // Had all 80 been there at the start, the loop would not have run and the movement of 0 would
  // prove nothing.
  expect(seen.first).toBeLessThan(80);
  // The servers of tests have one themselves.
  expect(Math.abs(seen.moved)).toBeLessThan(40);
});

test('an email is recalled; undone, its follow-up is in the reply box', async ({ team }) => {
  const { page, organizationId } = await team.join('Ann');
  const id = makeTicket(organizationId, { mailboxId: makeMailbox(organizationId) });
  const to = ['helen@mail.example'];
  // The email is stored as already sent, so the page can offer to recall it without a real
  // delivery.
  write(() => addMessage(id, { kind: 'out', via: 'email', text: 'At ten.', to, delivery: 'sent' }));
  await page.goto(`/app/tickets/${id}`);
  await page.getByRole('button', { name: 'Recall' }).click();
  // A locator is looked up anew at each use, so this one also serves when the dialog is opened a
  // second time.
  const question = page.getByRole('dialog', { name: 'Recall this email?' });
  await question.getByLabel('Follow-up email').fill('It is at eleven.');
  await expectAccessible(page);
  // Looking something up in between loses nothing.
  await question.getByRole('button', { name: 'Cancel' }).click();
  await page.getByRole('button', { name: 'Recall' }).click();
  await question.getByRole('button', { name: 'Recall' }).click();
  await expect(page.getByText('Recalled by Ann just now.')).toBeVisible();
  await page.getByRole('button', { name: 'Undo' }).click();
  // The follow-up was typed before Cancel, so finding it here shows that it survived both the
  // closed dialog and the undone recall.
  await expect(page.getByLabel('Your email')).toHaveValue('It is at eleven.');
});

test('a ticket is deleted and restored', async ({ team }) => {
  const { page, organizationId } = await team.join('Ann');
  await page.goto(`/app/tickets/${makeTicket(organizationId)}`);
  await page.getByRole('button', { name: 'Delete' }).click();
  const question = page.getByRole('dialog', { name: 'Delete ticket #1?' });
  await expectAccessible(page);
  await question.getByRole('button', { name: 'Delete' }).click();
  await expect(page.getByText('Deleted by Ann on')).toBeVisible();
  await expectAccessible(page);
  await page.getByRole('button', { name: 'Restore' }).click();
  await expect(page.getByRole('button', { name: 'Restore' })).toBeHidden();
  // Being enabled again shows that the restored ticket can be worked on, not merely that the
  // button to restore it went.
  await expect(statusButton(page, 'Needs reply')).toBeEnabled();
});

test('who only reads tickets changes nothing', async ({ team }) => {
  const { page, organizationId } = await team.join('Leo', 'read_only');
  await page.goto(`/app/tickets/${makeTicket(organizationId)}`);
  await expect(
    page.getByText('You can read tickets. Answering customers needs Staff or above.'),
  ).toBeVisible();
  await expect(statusButton(page, 'Done')).toBeDisabled();
  // A hidden check also passes on a page that has not loaded. The notice awaited above rules that
  // out.
  for (const name of ['React', 'Delete', 'Take it', 'Mark as spam']) {
    await expect(page.getByRole('button', { name })).toBeHidden();
  }
  await expectAccessible(page);
});
