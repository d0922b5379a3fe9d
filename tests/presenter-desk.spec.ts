/** What a presenter does around the slide that everybody sees. */
import { readFile } from 'node:fs/promises';
import { degrees, PDFDocument } from '@cantoo/pdf-lib';
import { createCanvas } from '@napi-rs/canvas';
import type { Browser, Page } from '@playwright/test';
import { getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import type { FileInfo } from '#shared/records/files.ts';
import { expectAccessible } from './support/accessible.ts';
import { withDevices } from './support/calls/devices.ts';
import { makeSlides } from './support/slides.ts';
import { type Colleague, expect, test } from './support/test.ts';

/**
 * Only the launch options are taken over, and their arguments are spread below. Setting args
 * without them would drop those that the devices need.
 */
const { launchOptions } = withDevices;
/**
 * Gives the browser two screens, the second to the right of the first, so it begins at x = 1280.
 */
const screens = '--screen-info={1280x800}{1920x1080}';
test.use({ launchOptions: { ...launchOptions, args: [...launchOptions.args, screens] } });
test.describe.configure({ timeout: 180_000 });

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });
const slide = (page: Page, n: number) => page.getByRole('img', { name: `Slide ${n} of 3`, exact: true });
/**
 * Marks are told from other drawings, such as icons, by their stroke-opacity attribute.
 */
const lines = (page: Page) => page.locator('main path[stroke-opacity]');

/** Opens the chat and presents a file of it, whose second page was turned in its PDF. */
async function present({ page, api }: Colleague, channel: string): Promise<string> {
  const deck = await PDFDocument.load(await makeSlides(3));
  // Pages count from zero here, so this is slide 2, the one the first test draws on. A mark put
  // down without regard to the turn would end up elsewhere in the saved copy.
  deck.getPage(1).setRotation(degrees(90));
  const file = { data: Buffer.from(await deck.save()), headers: { 'x-file-name': 'Pumps.pdf' } };
  const { id } = (await (await api.post('/api/v1/files', file)).json()) as FileInfo;
  const data = { text: '', fileIds: [id], clientKey: crypto.randomUUID() };
  await api.post(`/api/v1/chat/conversations/${channel}/messages`, { data });
  await page.goto(`/app/chat/${channel}`);
  await page.getByRole('button', { name: /^Open Pumps/ }).click();
  await button(page, 'Present Pumps.pdf').click();
  // The code is read only once the first slide stands there, so callers get a presentation that is
  // already running.
  await slide(page, 1).waitFor();
  return page.getByText(/^[A-Z\d]{3}-[A-Z\d]{3}$/).innerText();
}

/**
 * Joins as a guest: the new context shares no session with the team. The address takes the code
 * without its hyphen, so ABC-123 leads to /p/ABC123. The caller gets the page once it shows slide
 * 1.
 */
async function follow(browser: Browser, baseURL: string | undefined, code: string): Promise<Page> {
  const page = await (await browser.newContext({ baseURL: baseURL ?? '', acceptDownloads: true })).newPage();
  await page.goto(`/p/${code.replace('-', '')}`);
  await page.getByLabel('Your name').fill('Zoe');
  await button(page, 'Join').click();
  await slide(page, 1).waitFor();
  return page;
}

/** The person lets the page know which screens there are. */
async function allowScreens(browser: Browser, page: Page): Promise<void> {
  // Permissions are granted through the browser's own DevTools session, which works in Chromium
  // only.
  const devTools = await browser.newBrowserCDPSession();
  const { targetInfos } = await devTools.send('Target.getTargets');
  // The context is found by the address of the page, so no page of another context may be open at
  // the same one. If none matches, the id is left out and the grant goes to the default context.
  const browserContextId = targetInfos.find(({ url }) => url === page.url())?.browserContextId;
  await devTools.send('Browser.grantPermissions', {
    permissions: ['windowManagement'],
    ...(browserContextId && { browserContextId }),
  });
}

/** Drags from one place of the slide to others, in parts of its size. The mouse stays down. */
async function drag(page: Page, slide: number, ...way: [number, number][]): Promise<void> {
  // The parameter hides the helper of the same name, so the locator is written out here.
  const box = await page.getByRole('img', { name: `Slide ${slide} of 3`, exact: true }).boundingBox();
  if (!box) throw new Error('There is no slide.');
  // Turns parts into pixels of the window: with a box that starts at x = 100 and is 800 wide, 0.25
  // becomes 300. The slide must not move or change its size during the drag, as the box is
  // measured only once.
  const [first = [0, 0], ...others] = way.map(
    ([x, y]) => [box.x + x * box.width, box.y + y * box.height] as const,
  );
  await page.mouse.move(...first);
  await page.mouse.down();
  // Five steps send moves in between, as a hand would, and not just one jump to the end.
  for (const at of others) await page.mouse.move(...at, { steps: 5 });
}

test('the room sees the slide on the TV, what is drawn on it, and hears whoever is let', async ({
  team,
  browser,
  baseURL,
}) => {
  const ann = await team.join('Ann');
  const { page } = ann;
  const channel = makeConversation([ann], { name: 'pumps' });
  // The inner call runs first: Ann presents, and the code she gets is what the guest joins with.
  const guest = await follow(browser, baseURL, await present(ann, channel));
  await expectAccessible(page);

  // Has to come before the click, because the page then needs to know the second screen to place
  // the window there.
  await allowScreens(browser, page);
  // Waiting starts before the click, or the event could be over before anybody listens. The
  // download below is awaited in the same way.
  const opening = page.context().waitForEvent('page');
  await button(page, 'Show on the TV').click();
  const tv = await opening;
  await slide(tv, 1).waitFor();
  // The window stands at the left edge of the second screen: 1280 is the width of the first, and
  // 1920 its own.
  expect(await tv.evaluate(() => [screenX, screen.width])).toEqual([1280, 1920]);
  await expect(tv.getByText('Drag this window onto the TV')).toHaveCount(0);

  await page.keyboard.press('PageDown');
  await button(page, 'Pen').click();
  await drag(page, 2, [0.1, 0.1], [0.4, 0.15]);
  // The mouse is still down, so the others must see the line while it is being drawn and not only
  // when it is finished.
  for (const other of [guest, tv]) await expect(lines(other)).toHaveCount(1);
  await page.mouse.up();
  await button(page, 'Shapes').click();
  await page.getByRole('menuitemradio', { name: 'Rectangle' }).click();
  // Shift makes the rectangle a square. It stays down until the mouse is up, so that the shape is
  // also finished as one.
  await page.keyboard.down('Shift');
  await drag(page, 2, [0.2, 0.5], [0.5, 0.52]);
  await expect(lines(guest)).toHaveCount(2);
  await page.mouse.up();
  await page.keyboard.up('Shift');
  await button(page, 'Eraser').click();
  // Goes straight down at x = 0.25. The pen line from (0.1, 0.1) to (0.4, 0.15) is crossed there
  // at y = 0.125, while the square begins at 0.5 and stays.
  await drag(page, 2, [0.25, 0.05], [0.25, 0.3]);
  await page.mouse.up();
  await expect(lines(guest)).toHaveCount(1);

  await button(guest, 'Raise hand').click();
  await expect(page.getByText('Hand raised: Zoe')).toBeVisible();
  await button(page, 'Let speak').click();
  await expect(guest.getByText('You can speak now')).toBeVisible();
  await button(guest, 'Turn on my microphone').click();
  // The presenter can mute somebody only once the guest's microphone is on, so this button shows
  // that the sound was let through.
  await expect(button(page, 'Mute')).toBeVisible();

  await page.getByRole('switch', { name: 'Everyone may download the marked-up slides' }).check();
  const saving = guest.waitForEvent('download');
  await button(guest, 'Download the marked-up slides').click();
  const copy = await saving;
  expect(copy.suggestedFilename()).toBe('Pumps (marked up).pdf');
  // The turned page is 540 wide and 960 high.
  const square = await redOn(await readFile(await copy.path()), 2);
  // The square is 0.3 of 540 wide, which is 162. Of the height of 960 that is about 0.17, so it
  // ends near 0.67, rounded to 0.7. Without Shift the bottom would be 0.5, and with the pen line
  // still there the top would be 0.1. One decimal leaves room for the width of the stroke.
  expect(square.map((part) => part.toFixed(1))).toEqual(['0.2', '0.5', '0.5', '0.7']);

  await button(guest, 'Ask for the marked-up slides').click();
  await page.setViewportSize({ width: 700, height: 800 });
  await button(page, 'People, 2').click();
  const people = page.getByRole('dialog', { name: 'People', exact: true });
  await expect(people).toBeFocused();
  await expectAccessible(page);
  await people.getByRole('button', { name: 'Send' }).click();
  // The button to ask is there again once the slides were sent.
  await expect(button(guest, 'Ask for the marked-up slides')).toBeVisible();
  await page.keyboard.press('Escape');
  // The number in its name fell from 2 to 1 with the answer, so the button goes by another name
  // than when it was pressed. Closing the dialog must still bring the focus back to it.
  await expect(button(page, 'People, 1')).toBeFocused();

  await button(page, 'End the presentation').click();
  // Ending with a copy also puts the marked-up file where Ann finds it after the presenter view is
  // gone.
  await button(page, 'Save copy and end').click();
  await expect(guest.getByText('This presentation has ended.')).toBeVisible();
  await expect(tv.getByText('This presentation has ended.')).toBeVisible();
  await expect(page.getByText('Pumps (marked up).pdf')).toBeVisible();
  // Made by hand in follow and not by a fixture, so the test closes it itself.
  await guest.context().close();
});

/** What is red on a page of a PDF, in parts of its width and height: left, top, right, bottom. */
async function redOn(pdf: Buffer, number: number): Promise<number[]> {
  // pdf.js wants a plain Uint8Array and refuses a Buffer, so the bytes are copied.
  const opening = getDocument({ data: new Uint8Array(pdf), verbosity: 0 });
  const page = await (await opening.promise).getPage(number);
  const viewport = page.getViewport({ scale: 1 });
  // A canvas has whole pixels only, and the sums below need exactly the width that the image data
  // has.
  const [width, height] = [Math.round(viewport.width), Math.round(viewport.height)];
  const canvas = createCanvas(width, height);
  await page.render({ canvas: canvas as unknown as HTMLCanvasElement, viewport }).promise;
  const { data } = canvas.getContext('2d').getImageData(0, 0, width, height);
  const across: number[] = [];
  const down: number[] = [];
  // Each pixel takes four bytes. With a width of 540, byte 1,037,232 is pixel 259,308, in column
  // 108 and row 480, which gives 0.2 across and, at a height of 960, 0.5 down.
  for (let at = 0; at < data.length; at += 4) {
    const [red = 0, green = 0] = data.subarray(at, at + 2);
    // White, grey and black have as much green as red, so their difference is 0 and they are
    // passed over.
    if (red - green < 100) continue;
    across.push(((at / 4) % width) / width);
    down.push(Math.floor(at / 4 / width) / height);
  }
  await opening.destroy();
  // If nothing is red, the arrays are empty and this gives Infinity and -Infinity, which match no
  // expected place.
  return [Math.min(...across), Math.min(...down), Math.max(...across), Math.max(...down)];
}

test('without a TV one reads how to connect it, and keys do the rest', async ({ team }) => {
  const ann = await team.join('Ann');
  const { page } = ann;
  await present(ann, makeConversation([ann], { name: 'pumps' }));
  // Nobody allowed this page to know the screens, so it explains how to connect a TV instead of
  // opening the window at once.
  await button(page, 'Show on the TV').click();
  const help = page.getByRole('dialog', { name: 'Show the slides on the TV' });
  await expect(button(page, 'Open the slide window')).toBeFocused();
  await help.getByRole('tab', { name: 'Windows' }).click();
  await expect(help.getByText('Press Windows key + P and choose Extend.')).toBeVisible();
  await expectAccessible(page);
  // Larger than the window.
  await page
    .context()
    .addInitScript(() => Object.defineProperty(screen, 'width', { value: 1920, configurable: true }));
  // The script added above runs only in pages that load from now on. It reaches the slide window,
  // which then takes its screen for larger than itself, but not the desk that is already open.
  const opening = page.context().waitForEvent('page');
  await button(page, 'Open the slide window').click();
  const tv = await opening;
  await expect(tv.getByText('Drag this window onto the TV')).toBeVisible();
  await expect(page.getByText('Drag the slide window onto the TV')).toBeVisible();
  await tv.close();
  // The browser opens no more windows.
  await page.evaluate(() => Object.assign(window, { open: () => null }));
  // window.open now returns null, just as it does when a browser blocks a window, and the desk has
  // to say so.
  await button(page, 'Show on the TV').click();
  await button(page, 'Open the slide window').click();
  await expect(page.getByText('Your browser stopped the slide window from opening.')).toBeVisible();
  await button(page, 'Dismiss').click();

  // A switch that was pressed last takes no key of a remote control.
  await page.getByRole('switch', { name: 'Anyone can unmute and speak' }).press('Space');
  // The focus is still on the switch, and the key must turn the slide all the same.
  await page.keyboard.press('PageDown');
  await expect(slide(page, 2)).toBeVisible();
  // Each tool is a stop of its own.
  await button(page, 'Laser pointer').focus();
  // One Tab has to lead from the laser pointer to the pen, which Enter then presses.
  await page.keyboard.press('Tab');
  await page.keyboard.press('Enter');
  await expect(button(page, 'Pen')).toHaveAttribute('aria-pressed', 'true');
  await page.keyboard.press('b');
  await expect(button(page, 'Black screen')).toHaveAttribute('aria-pressed', 'true');
  // The same key takes the black screen away again, so that the following steps see the slides.
  await page.keyboard.press('b');
  await button(page, 'Colour').press('Enter');
  await page.keyboard.press('ArrowRight');
  await page.keyboard.press('Enter');
  // End has to reach the slides and not the colours, so choosing a colour must have closed its
  // menu.
  await page.keyboard.press('End');
  await expect(slide(page, 3)).toBeVisible();
  // The way back of a phone closes what is open, and not the whole desk.
  await button(page, 'Shapes').click();
  // The desk is a dialog too and contains the menu, so both can match. The last in document order
  // is the inner one, and cancel is the event a browser sends for such a way back.
  await page
    .locator('dialog', { has: page.getByRole('menu') })
    .last()
    .dispatchEvent('cancel', { cancelable: true });
  await expect(page.getByRole('menu')).toHaveCount(0);
  await expect(slide(page, 3)).toBeVisible();

  // The wheel acts where the mouse is, so it has to be over the slide before zooming.
  await slide(page, 3).hover();
  await page.keyboard.down('Control');
  await page.mouse.wheel(0, -100);
  await page.keyboard.up('Control');
  await expect(button(page, 'Whole slide')).toBeVisible();
  // Without Control the wheel must not undo the zoom, or the button for the whole slide would be
  // gone before the click.
  await page.mouse.wheel(0, 100);
  await button(page, 'Whole slide').click();
  // That button is gone with the focus; the file's own viewer, behind the dialog, takes no key meanwhile.
  await page.keyboard.press('ArrowLeft');
  await expect(slide(page, 2)).toBeVisible();
  await page.keyboard.press('g');
  await button(page, 'Slide 1 of 3').press('Enter');
  await expect(slide(page, 1)).toBeVisible();
  await page.keyboard.press('g');
  // Closes only the overview of the slides, as the next line proves. It takes another Escape to
  // close the desk itself.
  await page.keyboard.press('Escape');
  await expect(button(page, 'Close the presenter view')).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(button(page, 'Close the presenter view')).toHaveCount(0);
});
