/*
 * Drives the dialog for reporting a problem in a real browser, from opening it to what the server
 * has stored. It is opened from the account menu or by a window event that carries a screenshot.
 * Routes on the bug-reports request stand between page and server, either dropping it or losing
 * its answer, to see what the dialog keeps and what a repeat does. Results are read from the
 * request body, the bugReports table and the stored picture. The table is searched by
 * membershipId, so a test needs a colleague of its own.
 */
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import sharp from 'sharp';
import { all, get, sql } from '#server/core/database.ts';
import { expectAccessible } from './support/accessible.ts';
import { expect, test } from './support/test.ts';

const sheet = (page: Page) => page.getByRole('dialog', { name: 'Report a problem' });

/**
 * Needs a page on which the account button is shown; the tests call it again after a reload and
 * after a report has gone out.
 */
async function openReport(page: Page) {
  await page.getByRole('button', { name: 'Your account' }).click();
  await page.getByRole('menuitem', { name: 'Report a problem…' }).click();
}

test('a problem is reported from the account menu, and no typed word is lost on the way', async ({
  team,
}) => {
  const { page } = await team.join('Ann');
  await page.goto('/app/language');
  await page.getByLabel('Sidebar').getByRole('link', { name: 'Inbox' }).click();
  await openReport(page);
  const words = sheet(page).getByLabel('What went wrong?');
  const send = sheet(page).getByRole('button', { name: 'Send' });
  await expect(words).toBeFocused();
  // Without words or a screenshot there is nothing to send.
  await expect(send).toBeDisabled();
  await page.keyboard.type('The list stays empty');
  await sheet(page).getByRole('button', { name: 'Emoji' }).click();
  await expect(page.getByRole('dialog', { name: 'Emoji' })).toBeVisible();
  // Escape must close the emoji picker alone; the next step still works in the report dialog
  // beneath it.
  await page.keyboard.press('Escape');
  await expect(page.getByRole('dialog', { name: 'Emoji' })).toBeHidden();
  await sheet(page).getByLabel('UI/UX design').check();
  await expectAccessible(page);

  // Goes back from the inbox to /app/language, which is why the report names that screen further
  // down. The reload then empties the page's memory, so words and topic must have been kept
  // elsewhere.
  await page.goBack();
  await expect(sheet(page)).toBeHidden();
  await page.reload();
  await openReport(page);
  await expect(words).toHaveValue('The list stays empty');
  await expect(sheet(page).getByLabel('UI/UX design')).toBeChecked();

  // The request is dropped before it reaches the server, so this attempt stores nothing and the
  // words have to stay for the next.
  await page.route('**/bug-reports', (route) => route.abort());
  await send.click();
  await expect(sheet(page).getByRole('alert')).toContainText('Check your connection and try again.');
  await expect(words).toHaveValue('The list stays empty');
  await expectAccessible(page);

  await page.unrouteAll();
  // The wait starts before the click, or the request could be gone before anyone listens.
  const request = page.waitForRequest('**/bug-reports');
  await send.click();
  // The checked "UI/UX design" travels as "design". The device pattern expects the tests to run in
  // Chrome on Linux.
  expect((await request).postDataJSON()).toMatchObject({
    text: 'The list stays empty',
    topic: 'design',
    screen: '/app/language',
    withScreenshot: false,
    app: { platform: 'web', version: '', device: expect.stringMatching(/^Chrome \d+ on Linux$/) },
  });
  await expect(page.getByText(/^Thanks\. Halvo Varno’s team has it \(#\d+\)\.$/)).toBeVisible();
  await expect(sheet(page)).toBeHidden();
  // After success the kept words must be gone; a reopened dialog starts empty.
  await openReport(page);
  await expect(words).toHaveValue('');
});

test('a report whose answer got lost is sent again as the same one, and another one typed over it is new', async ({
  team,
}) => {
  const { page, membershipId } = await team.join('Ann');
  await page.goto('/app/language');
  await openReport(page);
  const words = sheet(page).getByLabel('What went wrong?');
  const send = sheet(page).getByRole('button', { name: 'Send' });
  // The fetch delivers the report and the abort hides its answer, so the server has it while the
  // page believes the connection failed. The route is removed afterwards, so that a later send
  // gets through.
  const loseAnswer = async () => {
    await page.route('**/bug-reports', async (route) => {
      await route.fetch();
      await route.abort();
    });
    await send.click();
    await expect(sheet(page).getByRole('alert')).toContainText('Check your connection and try again.');
    await page.unrouteAll();
  };
  await words.fill('The list stays empty');
  await loseAnswer();
  // The caret goes to the end so that the typed word is added to the old text, which keeps it the
  // same report.
  await words.press('End');
  await words.pressSequentially(' today');
  await loseAnswer();
  // Selecting the whole text and typing over it makes this another report, although the dialog was
  // not closed in between.
  await words.press('ControlOrMeta+a');
  await words.pressSequentially('No sound in calls');
  await send.click();
  await expect(page.getByText(/has it \(#\d+\)\.$/)).toBeVisible();
  const reports = all<{ text: string }>(
    sql`select text from bugReports where membershipId = ${membershipId} order by number`,
  );
  // Three sends leave two rows. The first made "The list stays empty", the second turned that same
  // row into "The list stays empty today", and the third added "No sound in calls".
  expect(reports.map(({ text }) => text)).toEqual(['The list stays empty today', 'No sound in calls']);
});

test('a phone’s screenshot goes along with what was drawn on it', async ({ team, server }) => {
  const { page, membershipId } = await team.join('Ann');
  await page.goto('/app/inbox');
  await expect(page.getByRole('heading', { level: 1 })).toBeVisible();
  // What the phone app does when it is shaken.
  await page.evaluate(async () => {
    // A canvas fills with black by default, so whatever is drawn on it later stands out in the
    // stored file.
    const canvas = new OffscreenCanvas(700, 1400);
    canvas.getContext('2d')?.fillRect(0, 0, 700, 1400);
    const screenshot = await canvas.convertToBlob({ type: 'image/jpeg' });
    window.dispatchEvent(new CustomEvent('varno:report', { detail: { screenshot } }));
  });
  const send = sheet(page).getByRole('button', { name: 'Send', exact: true });
  // No words were typed: the screenshot alone is enough to send, and without it the button is
  // barred again.
  await expect(send).toBeEnabled();
  await sheet(page).getByLabel('Send this screenshot').uncheck();
  await expect(send).toBeDisabled();

  await sheet(page).getByRole('button', { name: 'Mark the problem', exact: true }).click();
  const marking = page.getByRole('dialog', { name: 'Mark the problem' });
  const surface = marking.getByRole('img', { name: 'The screenshot.' });
  // This mark is undone at once and must not turn up in the stored picture.
  await surface.click({ position: { x: 5, y: 5 } });
  await marking.getByRole('button', { name: 'Undo' }).click();
  const box = await surface.boundingBox();
  if (!box) throw new Error('There is nothing to draw on.');
  // The stroke runs from a quarter to three quarters of the width at half height. On the 700 by
  // 1400 picture that is from x 175 to 525 at y 700, so it crosses the middle at 350.
  await page.mouse.move(box.x + box.width / 4, box.y + box.height / 2);
  await page.mouse.down();
  await page.mouse.move(box.x + (box.width * 3) / 4, box.y + box.height / 2, { steps: 5 });
  await page.mouse.up();
  await expectAccessible(page);
  await marking.getByRole('button', { name: 'Done' }).click();
  await expect(sheet(page).getByAltText('Screenshot, with your marks')).toBeVisible();
  // The box was unchecked above; finishing the marks has checked it again.
  await expect(sheet(page).getByLabel('Send this screenshot')).toBeChecked();
  await expectAccessible(page);

  await send.click();
  await expect(page.getByText(/has it \(#\d+\)\.$/)).toBeVisible();
  const report = get<{ screenshotId: string }>(
    sql`select screenshotId from bugReports where membershipId = ${membershipId}`,
  );
  const file = join(server.data, 'files', report?.screenshotId ?? '');
  // Reads a single pixel and reduces each channel to 1 or 0. JPEG shifts colours a little, so a
  // red of 230, 40, 30 still gives [1, 0, 0], where exact values would not hold.
  const colourAt = async (left: number, top: number) => {
    const spot = sharp(file).extract({ left, top, width: 1, height: 1 });
    return [...(await spot.raw().toBuffer())].map((level) => (level > 128 ? 1 : 0));
  };
  expect(await colourAt(350, 700)).toEqual([1, 0, 0]);
  // The corner is black: the undone mark left no trace there.
  expect(await colourAt(5, 5)).toEqual([0, 0, 0]);
});
