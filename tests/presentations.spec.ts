/** A file that one person presents and others follow: a colleague, and somebody without an account. */
import type { Page } from '@playwright/test';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { makeDemoFile } from '#server/domains/tickets/public/demo-files.ts';
import type { FileInfo } from '#shared/records/files.ts';
import { expectAccessible } from './support/accessible.ts';
import { withDevices } from './support/calls/devices.ts';
import { needProgram } from './support/programs.ts';
import { expect, test } from './support/test.ts';

test.use(withDevices);
// The slides become pages first, and each page sends sound.
test.describe.configure({ timeout: 240_000 });

/**
 * Exact names matter here, since 'End' would otherwise match 'End the presentation' as well.
 */
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });
/**
 * Slides count from 1, and the total is 4 because the hidden one of the five is left out. Callers
 * pass a shorter time where a change has to arrive quickly.
 */
const shows = (page: Page, n: number, timeout = 15_000) =>
  expect(page.getByRole('img', { name: `Slide ${n} of 4` })).toBeVisible({ timeout });

test('a guest and a colleague follow, through a room that breaks and a presenter who comes back', async ({
  team,
  browser,
  baseURL,
}) => {
  // The uploaded deck is an .odp file, which soffice has to turn into pages, so this comes before
  // any other work.
  needProgram('soffice');
  const [ann, ben] = [await team.join('Ann'), await team.join('Ben')];
  const channel = makeConversation([ann, ben], { name: 'winter' });
  // Of its five slides the second one is hidden.
  const headers = { 'x-file-name': 'Frost.odp' };
  const deck = Buffer.from(await makeDemoFile('Before the first frost.odp'));
  const file = (await (await ann.api.post('/api/v1/files', { data: deck, headers })).json()) as FileInfo;
  const data = { text: '', fileIds: [file.id], clientKey: crypto.randomUUID() };
  await ann.api.post(`/api/v1/chat/conversations/${channel}/messages`, { data });

  await ann.page.goto(`/app/chat/${channel}`);
  await button(ann.page, 'Present Frost.odp').click();
  await expect(ann.page.getByText('Getting the slides ready…')).toBeVisible();
  // The slides are still being made at this point, hence two minutes instead of the usual 15
  // seconds.
  await shows(ann.page, 1, 120_000);
  await expectAccessible(ann.page);
  const code = await ann.page.getByText(/^[A-Z\d]{3}-[A-Z\d]{3}$/).innerText();

  const guest = await (await browser.newContext({ baseURL: baseURL ?? '' })).newPage();
  await guest.goto('/join');
  // People type a code as they like: ABC-123 is entered as 'abc 123' and must still be found.
  await guest.getByLabel('Join code').fill(code.toLowerCase().replace('-', ' '));
  await button(guest, 'Continue').click();
  await expect(guest.getByText('Frost, presented by Ann')).toBeVisible();
  await guest.getByLabel('Your name').fill('Zoe');
  await button(guest, 'Join').click();
  await shows(guest, 1);
  await expect(ann.page.getByText('1 listening')).toBeVisible({ timeout: 15_000 });

  await button(ann.page, 'Invite the team').click();
  // Escape leaves the panel, and not the presentation.
  await ann.page.keyboard.press('Escape');
  // Works only if Escape gave the focus back to the invite button: Enter then opens the panel
  // again, and the checkbox can be ticked.
  await ann.page.keyboard.press('Enter');
  await ann.page.getByRole('checkbox', { name: 'winter' }).check();
  await expectAccessible(ann.page);
  await button(ann.page, 'Invite 1').click();
  await expect(ann.page.getByText('Invited 1 channel')).toBeVisible();
  await ben.page.goto(`/app/chat/${channel}`);
  await button(ben.page, 'Join presentation').click();
  await shows(ben.page, 1);
  await expect(ann.page.getByText('2 listening')).toBeVisible({ timeout: 15_000 });

  // A remote control, whatever has the focus.
  await ann.page.keyboard.press('PageDown');
  // Both followers are checked at the same time, each with 2 seconds, so a page that catches up
  // late fails.
  await Promise.all([guest, ben.page].map((page) => shows(page, 2, 2000)));

  // Somebody else takes his place in the room, as a media service that fails would.
  const key = new URL(ben.page.url()).pathname.split('/').at(-1);
  // The key is the last part of the address of Ben's page. The request joins under his account a
  // second time, from outside that page.
  await ben.api.post(`/api/p/${key}/join`, { data: { name: 'Ben' } });
  await expect(ben.page.getByText('Sound has stopped. The slides still follow.')).toBeVisible();
  await button(ann.page, 'Next').click();
  // Ben's page has lost the room by now and Zoe's has not, yet both must show slide 3 within 3
  // seconds.
  await Promise.all([guest, ben.page].map((page) => shows(page, 3, 3000)));
  await button(ann.page, 'Next').click();
  // Slide 4 is the last, so Next can go no further and the focus has to move to the button that
  // still can.
  await expect(button(ann.page, 'Previous')).toBeFocused();
  await ann.page.keyboard.press('PageUp');

  // The start button of a remote control, which would load the page anew, and somebody who does that all the same.
  const isTaken = await ann.page.evaluate(() => {
    // It must bubble to reach listeners above the body, and be cancelable, or preventDefault would
    // have no effect.
    const press = new KeyboardEvent('keydown', { key: 'F5', bubbles: true, cancelable: true });
    // dispatchEvent returns false if a listener prevented the default, so the negation gives true
    // when the page took the key. A key event made by script does not itself reload the page.
    return !document.body.dispatchEvent(press);
  });
  expect(isTaken).toBe(true);
  await ann.page.reload();
  // PageDown, Next twice and PageUp led from 1 over 2, 3 and 4 back to 3, and the reload must keep
  // that place.
  await shows(ann.page, 3);

  // Closing the view does not end the presentation: presenting the file again has to lead to the
  // same slide and the same join code.
  await button(ann.page, 'Close the presenter view').click();
  await button(ann.page, 'Present Frost.odp').click();
  await shows(ann.page, 3);
  await expect(ann.page.getByText(code)).toBeVisible();
  await expect(ann.page.getByText('Ask who knows where theirs is. Wait for hands.')).toBeVisible();
  await button(ann.page, 'End the presentation').click();
  // The first button only asks; this one, in answer to it, ends the presentation for everybody.
  await button(ann.page, 'End').click();
  for (const page of [guest, ben.page]) {
    await expect(page.getByText('This presentation has ended.')).toBeVisible();
  }
  await ben.page.getByRole('link', { name: 'Back to chat' }).click();
  await expect(ben.page.getByRole('region', { name: 'Meeting: Frost' })).toContainText('Ended');
  await expectAccessible(ben.page);
});
