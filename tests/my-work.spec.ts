/*
 * Follows somebody's list of work in the browser while a colleague writes in chat and while
 * requests for tasks go wrong. The first test types a task as a mention comes in, visits the
 * thread and comes back, and then sends tasks whose answers are lost or late. The second has one
 * task that arrives without an answer and one that cannot leave at all. Both steer this with
 * routes on the page, which hold until they are taken off, so the order of setting a route, adding
 * a task and removing the route decides what happens to each task.
 */
import { randomUUID } from 'node:crypto';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { expectAccessible } from './support/accessible.ts';
import { loseAnswers } from './support/lose-answers.ts';
import { type Colleague, expect, test } from './support/test.ts';

/** Both what adds a task and the list that would tell of it. */
const LOST = '**/api/v1/tasks{,/mine}';

/**
 * Each message gets a key of its own unless `message` brings one, as it is spread last. The id
 * that comes back lets a reply name its parent.
 */
async function post({ api }: Colleague, conversationId: string, message: object): Promise<{ id: string }> {
  const answer = await api.post(`/api/v1/chat/conversations/${conversationId}/messages`, {
    data: { clientKey: randomUUID(), ...message },
  });
  return (await answer.json()) as { id: string };
}

test('a mention comes by itself, opens its thread and is off the list; what somebody writes meanwhile stays', async ({
  team,
}) => {
  const [ann, ben] = [await team.join('Ann Marlow'), await team.join('Ben')];
  const general = makeConversation([ann, ben], { name: 'general' });
  const { page } = ann;
  // Found by its place under the heading, because its words change all through the test.
  const line = page.locator('h1 + p');
  await page.goto('/app');
  await expect(line).toHaveText('Nothing is waiting for you, Ann.');
  await expect(page.getByRole('heading', { name: 'A quiet start' })).toBeVisible();
  await expectAccessible(page);

  await page.getByRole('button', { name: 'Add a task' }).click();
  await expect(page.getByLabel('Task', { exact: true })).toBeFocused();
  await page.keyboard.type('Buy tea');
  const root = await post(ben, general, { text: 'Tea?' });
  const mention = { text: '@Ann Marlow which one?', mentions: [ann.membershipId] };
  await post(ben, general, { ...mention, parentId: root.id });
  // Two messages came, but the plain “Tea?” is not counted: it mentions nobody and answers nobody.
  await expect(line).toHaveText('1 new mention or reply.');
  // Typed at the keyboard and not filled in, so it lands wherever the focus is. Had the mention
  // taken the focus or drawn the form anew, these letters would be missing.
  await page.keyboard.type(' and milk');
  await expect(page.getByLabel('Task', { exact: true })).toHaveValue('Buy tea and milk');

  await page.getByRole('button', { name: 'Ben mentioned you in #general' }).click();
  await expect(page).toHaveURL(`/app/chat/${general}?thread=${root.id}`);
  await expect(page.getByText('which one?').last()).toBeVisible();
  await page.goBack();
  await expect(line).toHaveText('Nothing new since you last looked.');

  // The page was left in the middle of it.
  await expect(page.getByLabel('Task', { exact: true })).toHaveValue('Buy tea and milk');
  // Each line is a step. The empty line and the spaces around “Black” are there on purpose, and
  // further down “Black” is a checkbox of its own.
  await page.getByLabel('Steps').fill('Green\n\n Black ');
  // Steps are checkboxes as well. Names that begin with “Mark” are those of the tasks, so steps do
  // not add to the count.
  const tasks = page.getByRole('list', { name: 'My tasks' }).getByRole('checkbox', { name: /^Mark/ });
  const add = async (title: string) => {
    await page.getByLabel('Task', { exact: true }).fill(title);
    await page.getByRole('button', { name: 'Add task' }).click();
  };
  // The answer is lost on its way, and then its writer thinks of a better word.
  await loseAnswers(page, LOST);
  await add('Buy tea and milk');
  const unanswered = page.getByText('Not sent yet. Trying again…');
  await expect(unanswered).toBeVisible();
  await expectAccessible(page);
  // Opens the waiting task again, so the next `add` gives that one a new title and does not begin
  // another.
  await page.getByRole('button', { name: 'Change', exact: true }).click();
  await add('Buy tea and oat milk');
  await expect(unanswered).toBeVisible();
  // The next one is another task.
  await page.unroute(LOST);
  await page.getByRole('button', { name: 'Add a task' }).click();
  await add('Water the plants');
  await expect(unanswered).toBeHidden();
  await expect(line).toHaveText('2 open tasks.');
  // “Add task” was pressed three times, yet there are two tasks: the one sent under its first
  // title was changed, not doubled.
  await expect(tasks).toHaveCount(2);
  await expect(page.getByRole('checkbox', { name: 'Mark Buy tea and oat milk done' })).toBeVisible();
  await expect(page.getByRole('checkbox', { name: 'Black' })).toBeVisible();

  // An answer that comes late leaves alone what is written by then.
  const late = Promise.withResolvers<void>();
  // Holds the request back until the test lets it go, so that the page can be left and written on
  // before any answer exists.
  await page.route('**/api/v1/tasks', (route) => late.promise.then(() => route.continue()));
  await page.getByRole('button', { name: 'Add a task' }).click();
  await add('Call Ben');
  // Forward leads to the thread visited earlier, and so the form is left while its task is still
  // on the way.
  await page.goForward();
  await expect(page).toHaveURL(/thread/);
  await page.goBack();
  await page.getByLabel('Task', { exact: true }).fill('Call Ben and Cara');
  late.resolve();
  await expect(tasks).toHaveCount(3);
  // The late answer belongs to “Call Ben”. It adds that task to the list and must not empty the
  // form, which holds other words by now.
  await expect(page.getByLabel('Task', { exact: true })).toHaveValue('Call Ben and Cara');
});

test('a task that has arrived without an answer is there once, and one that waits goes from any page', async ({
  team,
}) => {
  const { page } = await team.join('Ann');
  await page.goto('/app');
  const tasks = page.getByRole('list', { name: 'My tasks' }).getByRole('checkbox', { name: /^Mark/ });
  const unanswered = page.getByText('Not sent yet. Trying again…');
  const add = async (title: string) => {
    await page.getByRole('button', { name: 'Add a task' }).click();
    await page.getByLabel('Task', { exact: true }).fill(title);
    await page.getByRole('button', { name: 'Add task' }).click();
  };
  // This pattern does not cover the list at `/tasks/mine`. The list still comes through and shows
  // that the task has arrived, which ends the waiting.
  await loseAnswers(page, '**/api/v1/tasks');
  await add('Feed the cat');
  await expect(tasks).toHaveCount(1);
  await expect(page.getByRole('button', { name: 'Add a task' })).toBeVisible();
  await expect(unanswered).toBeHidden();

  await page.unroute('**/api/v1/tasks');
  // Here the request itself is stopped, so the server has nothing and the task really waits.
  await page.route('**/api/v1/tasks', (route) => route.abort());
  await add('Call the printer');
  await expect(unanswered).toBeVisible();
  await page.getByLabel('Sidebar').getByRole('link', { name: 'Inbox' }).click();
  // Listened for before the route is taken off, so that a quick retry is not missed.
  const sent = page.waitForResponse('**/api/v1/tasks');
  await page.unroute('**/api/v1/tasks');
  // Tells the page that it is online again, so the waiting task is sent from the inbox, away from
  // the page where it was written.
  await page.evaluate(() => dispatchEvent(new Event('online')));
  expect((await sent).ok()).toBe(true);
});
