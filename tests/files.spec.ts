/** Attaching files to a text, with a real server behind the kit's page. */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import type { Locator, Page } from '@playwright/test';
import { expectAccessible } from './support/accessible.ts';
import { serveKit } from './support/kit-page.ts';
import { expect, test } from './support/test.ts';

/**
 * beforeAll fills this before the first test of a worker, and those tests share the one kit page.
 * The parallel index in its name keeps workers apart.
 */
let kit: Awaited<ReturnType<typeof serveKit>>;

test.beforeAll(async ({ server }) => {
  kit = await serveKit(`files-${test.info().parallelIndex}`, server.address);
});

test.afterAll(() => kit.server.close());

const message = (page: Page) => page.getByLabel('Details (optional)');
const row = (page: Page, name: string) =>
  page.getByRole('list', { name: 'Files to send' }).getByRole('listitem').filter({ hasText: name });

async function choose(page: Page, name: string): Promise<void> {
  // The wait must begin before the click, or the event could be missed. Each file contains its own
  // name, which the downloaded text is checked against.
  const chooser = page.waitForEvent('filechooser');
  await page.getByRole('button', { name: 'Attach files' }).click();
  await (await chooser).setFiles({ name, mimeType: 'text/plain', buffer: Buffer.from(name) });
}

/** Drags files or folders of the disk over the page, as from the desktop. */
async function drag(page: Page, to: Locator, files: string[]) {
  // The box is measured in the window, and the drag events use the same coordinates, so the target
  // must be scrolled into view first.
  await to.scrollIntoViewIfNeeded();
  const { x, y } = (await to.boundingBox()) ?? { x: 0, y: 0 };
  // Playwright has no call for dragging files of the disk, so this speaks the DevTools protocol,
  // which needs a Chromium browser.
  const session = await page.context().newCDPSession(page);
  const send = (type: 'dragEnter' | 'dragOver' | 'drop') =>
    session.send('Input.dispatchDragEvent', {
      type,
      x: x + 5,
      y: y + 5,
      data: { items: [], files, dragOperationsMask: 1 },
    });
  await send('dragEnter');
  await send('dragOver');
  // The drag is left hanging over the target, so that a test can check the hint before it lets go.
  return { drop: () => send('drop') };
}

test('files come by button, drop and paste while one writes, and a failed one comes when it is tried again', async ({
  team,
}, testInfo) => {
  const { page } = await team.join('Ann');
  await page.goto(kit.address);
  // Just the first upload is cut off; the later ones, and the second try of prices.txt, get
  // through.
  await page.route('**/api/v1/files', (route) => route.abort(), { times: 1 });
  await choose(page, 'prices.txt');
  await message(page).fill('Here are the ');
  await expect(row(page, 'prices.txt').getByRole('alert')).toContainText('Check your connection');
  await expect(page.getByText('Remove the file that didn’t upload, or try it again')).toBeVisible();
  await expectAccessible(page);

  const folder = testInfo.outputPath('Site photos');
  mkdirSync(folder, { recursive: true });
  // Each name is also the content, so boiler.txt has 10 characters and is listed with 10 B. The
  // other two are the 2 left out: .DS_Store as hidden or system, cache.xyz for its kind.
  for (const name of ['boiler.txt', '.DS_Store', 'cache.xyz']) writeFileSync(`${folder}/${name}`, name);
  await drag(page, page.getByRole('heading', { level: 1 }), [folder]);
  await expect(page.getByText('Drop on a conversation, an email or a discussion to attach')).toBeVisible();
  const { drop } = await drag(page, message(page), [folder]);
  await expect(page.getByText('Drop to attach to your message')).toBeVisible();
  await drop();
  await expect(page.getByText('Drop to attach to your message')).toBeHidden();
  await expect(row(page, 'boiler.txt')).toContainText('10 B');
  await expect(page.getByText(/^2 left out from folders: 1 hidden or system, 1 of a kind/)).toBeVisible();

  await page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  await page.evaluate(async () => {
    const picture = new OffscreenCanvas(300, 200);
    picture.getContext('2d')?.fillRect(0, 0, 300, 200);
    const png = await picture.convertToBlob({ type: 'image/png' });
    await navigator.clipboard.write([new ClipboardItem({ 'image/png': png })]);
  });
  // The typed word has to land after the trailing space of 'Here are the '. Typing straight after
  // the paste also shows that the picture leaves the focus and the text alone.
  await message(page).press('End');
  await page.keyboard.press('Control+v');
  await page.keyboard.type('photos');
  const picture = page.getByRole('button', { name: 'Open image.png' }).locator('img');
  await expect.poll(() => picture.evaluate((img: HTMLImageElement) => img.naturalWidth)).toBe(300);
  await expect(message(page)).toHaveValue('Here are the photos');

  await row(page, 'prices.txt').getByRole('button', { name: 'Try again' }).click();
  const download = page.waitForEvent('download');
  await page.getByTitle('Download prices.txt').click();
  expect(readFileSync(await (await download).path(), 'utf8')).toBe('prices.txt');
});

test('attached files are named and removed with the keys alone', async ({ team }) => {
  const { page } = await team.join('Ann');
  await page.goto(kit.address);
  await choose(page, 'report.final.txt');
  await choose(page, 'notes.txt');
  const name = page.getByLabel('File name');
  await page.getByRole('button', { name: 'Rename report.final.txt' }).press('Enter');
  // The part up to the last dot is offered: report.final.txt gives report.final. The typed Q3
  // replaces it whole, and .txt is put back, so the file becomes Q3.txt.
  await expect(name).toHaveValue('report.final');
  await page.keyboard.type('Draft');
  await page.keyboard.press('Escape');
  // Focus has to return to the button, since the next Enter opens the name again from there.
  await expect(page.getByRole('button', { name: 'Rename report.final.txt' })).toBeFocused();
  await page.keyboard.press('Enter');
  await page.keyboard.type('Q3');
  await page.keyboard.press('Enter');
  await expect(page.getByRole('button', { name: 'Rename Q3.txt' })).toBeFocused();

  const removed = page.waitForResponse((answer) => answer.request().method() === 'DELETE');
  await page.getByRole('button', { name: 'Remove Q3.txt' }).press('Enter');
  expect((await removed).status()).toBe(204);
  // After a removal the focus moves to the next file's button, and to Attach files once the list
  // is empty, so the keys keep working.
  await expect(page.getByRole('button', { name: 'Remove notes.txt' })).toBeFocused();
  await page.keyboard.press('Enter');
  await expect(page.getByRole('button', { name: 'Attach files' })).toBeFocused();

  await page.route('**/api/v1/files', (route) => route.abort(), { times: 1 });
  await choose(page, 'lost.txt');
  await expect(row(page, 'lost.txt').getByRole('alert')).toBeVisible();
  await choose(page, 'notes.txt');
  // Of the two files lost.txt alone has failed, so notes.txt stays and takes the focus.
  await page.getByRole('button', { name: 'Remove failed' }).press('Enter');
  await expect(page.getByRole('button', { name: 'Remove notes.txt' })).toBeFocused();
  await page.getByRole('button', { name: 'Remove all' }).press('Enter');
  await expect(page.getByRole('button', { name: 'Attach files' })).toBeFocused();
});
