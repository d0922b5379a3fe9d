/** What colleagues do with calls. */
import type { Locator } from '@playwright/test';
import { expectAccessible } from './support/accessible.ts';
import { withDevices } from './support/calls/devices.ts';
import { directWith } from './support/direct-with.ts';
import { loseAnswers } from './support/lose-answers.ts';
import { ownServer } from './support/own-server.ts';
import { type Colleague, expect, test } from './support/test.ts';

// Set at the top level, so it holds for both tests below. Inside a single test it could no longer
// change the browser that test runs in.
test.use(withDevices);
// Each page sends and shows sound all the while.
test.describe.configure({ timeout: 240_000 });

/**
 * The name must match in full. Playwright otherwise looks for a part of it, whatever the case, so
 * "Mute" would also find "Unmute", and "Merge" would also find "Merge calls".
 */
const button = ({ page }: Colleague, name: string): Locator =>
  page.getByRole('button', { name, exact: true });

async function talkTo(person: Colleague, ...others: Colleague[]): Promise<void> {
  await person.page.goto(`/app/chat/${await directWith(person, ...others)}`);
}

test('a second caller is answered while the first one holds, and two calls become one', async ({
  team,
  server,
}) => {
  const [ann, ben, cat] = [await team.join('Ann'), await team.join('Ben'), await team.join('Cat')];
  await Promise.all([talkTo(ann, ben), talkTo(ben, ann), talkTo(cat, ben)]);

  // He goes on typing while it rings: no space may answer.
  const box = ben.page.getByRole('textbox', { name: 'Message Ann' });
  await box.pressSequentially('One ');
  await button(ann, 'Start a call').click();
  await expect(ben.page.getByRole('alertdialog', { name: 'Incoming call' })).toContainText('Ann is calling');
  await ben.page.keyboard.type('more word');
  await expect(box).toHaveText('One more word');
  await expectAccessible(ben.page);
  await button(ben, 'Accept').click();

  await button(ben, 'Mute').click();
  await expect(ann.page.getByText('Muted')).toBeVisible();
  await expectAccessible(ann.page);

  await button(cat, 'Start a call').click();
  await button(ben, 'Hold and answer').click();
  await expect(ann.page.getByText('On hold')).toBeVisible();
  // Being muted belongs to one call. Ben muted himself towards Ann, so the call he now answers
  // begins with "Mute", and swapping back to Ann brings "Unmute" again.
  await expect(button(ben, 'Mute')).toBeVisible();
  await button(ben, 'Swap').click();
  await expect(button(ben, 'Unmute')).toBeVisible();

  await ben.page.reload();
  await expect(ben.page.getByText('On hold · Cat')).toBeVisible();
  await expectAccessible(ben.page);
  // After the reload the page knows of the calls but is not in them until he says so. His muting
  // towards Ann has to survive that as well.
  await button(ben, 'Continue the call here').click();
  await expect(button(ben, 'Unmute')).toBeVisible();
  await button(ben, 'Merge calls').click();
  await button(ben, 'Merge').click();
  for (const person of [ann, ben, cat]) await expect(person.page.getByText('3 people')).toBeVisible();
  // Enlarging replaces the button that was pressed. Focus has to land on its counterpart, or the
  // second Enter, which goes to whatever has focus, would undo nothing.
  await button(ann, 'Show Cat large').press('Enter');
  await expect(button(ann, 'Show everyone the same size')).toBeFocused();
  await ann.page.keyboard.press('Enter');
  await expect(button(ann, 'Show Cat large')).toBeFocused();

  await button(ben, 'Leave call').click();
  await button(cat, 'Leave call').click();
  await expect(ann.page.getByText(/You're the only one here\. This call ends in [01]:\d\d/)).toBeVisible();
  // She is still there, and nobody comes.
  server.moveClock(90_000);
  // The two jumps make 121 seconds, more than the 1:59 that the notice can show at most. Half a
  // second of real time between them lets the page and the server talk to each other, so that the
  // wait does not pass in one leap.
  await ann.page.waitForTimeout(500);
  server.moveClock(31_000);
  await expect(ann.page.getByText(/Call ended · \d min/)).toBeVisible();
  await expect(button(ann, 'Start a call')).toBeEnabled();
});

test('a call outlives its server, and a late answer to it', async ({ team, server, browser }) => {
  const people = [await team.join('Ann'), await team.join('Ben')] as const;
  const id = await directWith(...people);
  const own = await ownServer(server, browser, people);
  const [ann, ben] = own.pages;
  await Promise.all(own.pages.map((page) => page.goto(`/app/chat/${id}`)));
  // The first answer is lost on its way, and only one call rings.
  await loseAnswers(ann, '**/api/v1/calls', { times: 1 });
  await ann.getByRole('button', { name: 'Start a call' }).click();
  // A locator that is clicked must match one element, so a second ringing call with its own
  // "Accept" would fail here.
  await ben.getByRole('button', { name: 'Accept' }).click();
  await ben.getByRole('button', { name: 'Mute' }).click();
  await expect(ann.getByText('Muted')).toBeVisible();

  await own.kill();
  // No server runs at this point, so the news of her muting has to reach Ben without it.
  await ann.getByRole('button', { name: 'Mute' }).click();
  await expect(ben.getByText('Muted')).toBeVisible();
  await own.start();
  // They still know each other there: what one ends is over for both.
  await ben.getByRole('button', { name: 'Leave call' }).click();
  // Both pages lost the server in between, so the end of the call gets up to a minute to reach
  // Ann.
  await expect(ann.getByText(/Call ended/)).toBeVisible({ timeout: 60_000 });
  await own.end();
});
