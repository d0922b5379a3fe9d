/** Looking at files, playing them, drawing on them and taking them along. */
import { execFileSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { degrees, PDFDocument } from '@cantoo/pdf-lib';
import type { Page } from '@playwright/test';
import { unzipSync } from 'fflate';
import sharp from 'sharp';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import type { ChatMessage } from '#shared/records/chat.ts';
import type { FileInfo } from '#shared/records/files.ts';
import { expectAccessible } from './support/accessible.ts';
import { needProgram } from './support/programs.ts';
import { type Colleague, expect, test } from './support/test.ts';

/**
 * A string matches any part of the name, regardless of case. A pattern is for names that need more
 * care.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name });

/**
 * The body is the bare file, so its name travels in a header. Headers cannot carry all characters,
 * hence the encoding.
 */
async function upload({ api }: Colleague, name: string, data: Uint8Array): Promise<FileInfo> {
  const headers = { 'x-file-name': encodeURIComponent(name) };
  return (await api.post('/api/v1/files', { data: Buffer.from(data), headers })).json();
}

/** Sends a message with files, and answers its id. */
async function send(who: Colleague, conversationId: string, files: Record<string, Uint8Array>) {
  // One after the other, not at once: the ids keep the order in which the files were named, and
  // tests count on it when they step from file to file.
  const sent: FileInfo[] = [];
  for (const [name, bytes] of Object.entries(files)) sent.push(await upload(who, name, bytes));
  const data = { text: '', fileIds: sent.map(({ id }) => id), clientKey: crypto.randomUUID() };
  const answer = await who.api.post(`/api/v1/chat/conversations/${conversationId}/messages`, { data });
  // Stops here if the server refused, instead of later at a page that lacks the message.
  expect(answer.ok()).toBe(true);
  return ((await answer.json()) as ChatMessage).id;
}

/**
 * One flat colour at 1200 by 900: quick to make, and large enough to be scaled down on the page
 * and enlarged again.
 */
const picture = (background: string) =>
  sharp({ create: { width: 1200, height: 900, channels: 3, background } })
    .jpeg()
    .toBuffer();

/**
 * Counts from 1, so names(3) gives leak 1.jpg, leak 2.jpg and leak 3.jpg.
 */
const names = (count: number) => Array.from({ length: count }, (_, place) => `leak ${place + 1}.jpg`);

async function leakPictures(count: number): Promise<Record<string, Uint8Array>> {
  // Made once and used under all names, so the pictures differ in name only and have the same size
  // in bytes.
  const bytes = await picture('teal');
  return Object.fromEntries(names(count).map((name) => [name, bytes]));
}

/**
 * The first parameter describes a generated source, which needs no file, and the rest say how to
 * write it. The result comes back through standard output as bytes.
 */
const media = (...parameters: string[]) =>
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', ...parameters, 'pipe:1']);

test('whoever opens the last tile sees all pictures, by keys, wheel and fingers', async ({ team }) => {
  const ann = await team.join('Ann');
  const id = makeConversation([ann], { name: 'tea' });
  await send(ann, id, await leakPictures(7));
  const { page } = ann;
  await page.goto(`/app/chat/${id}`);
  // Six tiles stand for seven pictures: the sixth covers the one left over and says so in its
  // name.
  await button(page, 'Open leak 6.jpg, and 1 more').click();
  const viewer = page.getByRole('dialog');
  await expect(viewer.getByText('6 of 7', { exact: true })).toBeVisible();
  await expectAccessible(page);
  await page.keyboard.press('ArrowRight');
  // From the sixth picture the first press leads to the seventh, and the second one past the end
  // to the first again.
  await page.keyboard.press('ArrowRight');
  await expect(viewer.getByRole('heading', { name: 'leak 1.jpg' })).toBeVisible();

  const image = viewer.getByRole('img', { name: 'leak 1.jpg' });
  // Gives 0 while there is no picture, so the polls below simply try again.
  const widthOf = async () => (await image.boundingBox())?.width ?? 0;
  const before = await widthOf();
  await page.keyboard.press('+');
  // One press enlarges by half. With 0 digits the width may be off by less than half a pixel,
  // which leaves room for rounding.
  await expect.poll(widthOf).toBeCloseTo(before * 1.5, 0);
  // In all its detail, for whoever looks so closely.
  await expect(image).toHaveAttribute('src', /full=1/);
  await page.keyboard.press('0');
  // Back at its first size before the fingers come, since dragging an enlarged picture would move
  // it about instead.
  await expect.poll(widthOf).toBeCloseTo(before, 0);

  const { x = 0, y = 0, width = 0, height = 0 } = (await image.boundingBox()) ?? {};
  // Playwright's own touchscreen can tap but not drag, so touches are sent through Chromium's
  // protocol.
  const touch = await page.context().newCDPSession(page);
  // A lifted finger is an empty list of points, which is why the place is optional.
  const finger = (type: 'touchStart' | 'touchMove' | 'touchEnd', at?: [number, number]) =>
    touch.send('Input.dispatchTouchEvent', { type, touchPoints: at ? [{ x: at[0], y: at[1] }] : [] });
  // Moves in eight equal steps, so the page sees a finger under way and not one that jumps. For
  // 500 pixels a step is 62.5.
  const drag = async (from: [number, number], to: [number, number]) => {
    await finger('touchStart', from);
    for (let step = 1; step <= 8; step += 1) {
      await finger('touchMove', [
        from[0] + ((to[0] - from[0]) * step) / 8,
        from[1] + ((to[1] - from[1]) * step) / 8,
      ]);
    }
    await finger('touchEnd');
  };
  // Measured once on the first picture. Both drags start there, as the next picture has the same
  // size.
  const middle: [number, number] = [x + width / 2, y + height / 2];
  await drag(middle, [middle[0] - 500, middle[1]]);
  await expect(viewer.getByRole('heading', { name: 'leak 2.jpg' })).toBeVisible();
  // Mostly sideways means the next picture, downwards means away.
  await drag(middle, [middle[0], middle[1] + 250]);
  await expect(viewer).toBeHidden();
  // The viewer was closed at the second picture, yet the focus goes back to the tile that opened
  // it.
  await expect(button(page, 'Open leak 6.jpg, and 1 more')).toBeFocused();
});

test('what is drawn on a turned plan goes with the answer, and is where it was drawn', async ({ team }) => {
  const [ann, ben] = [await team.join('Ann'), await team.join('Ben')];
  const id = makeConversation([ann, ben], { name: 'tea' });
  // A page that is turned and also cropped off its corner. Of its 600 by 800 points 500 by 600 are
  // shown, and the quarter turn makes that 600 wide and 500 high. Whoever mixes up sides or
  // forgets the offset draws in the wrong place.
  const plan = await PDFDocument.create();
  const turned = plan.addPage([600, 800]);
  turned.setRotation(degrees(90));
  turned.setCropBox(50, 100, 500, 600);
  // What it draws last leaves its mark on all that follows.
  turned.drawText('Cellar', { x: 100, y: 200 });
  const sent = await send(ann, id, { 'plan.pdf': await plan.save() });

  const { page } = ben;
  await page.goto(`/app/chat/${id}`);
  await button(page, 'Open plan.pdf').click();
  await expect(page.getByRole('region', { name: 'plan.pdf, 1 page' })).toBeVisible();
  await button(page, 'Mark up plan.pdf').click();
  // Exact, so that only the region called Pages counts and not one whose name merely contains the
  // word.
  const paper = page.getByRole('region', { name: 'Pages', exact: true }).getByRole('img');
  const box = (await paper.boundingBox()) ?? { x: 0, y: 0, width: 1, height: 1 };
  // Takes parts of the page from 0 to 1, so that the same numbers can be looked for in the
  // finished copy, whatever its size on the screen.
  const at = (x: number, y: number) => [box.x + box.width * x, box.y + box.height * y] as const;
  await page.mouse.move(...at(0.2, 0.3));
  await page.mouse.down();
  // The steps in between matter: a stroke is made from the moves that arrive while the button is
  // down.
  await page.mouse.move(...at(0.4, 0.3), { steps: 10 });
  await page.mouse.up();
  await button(page, 'Text').click();
  await page.mouse.click(...at(0.6, 0.5));
  await page.keyboard.type('Here');
  await expectAccessible(page);
  // Nothing drawn is lost when the message goes, or by closing the window.
  await ann.api.delete(`/api/v1/chat/messages/${sent}`);
  // Waits until the news is in Ben's page. Only then does the rest show that the drawing outlives
  // its message. It lies behind the viewer, so being in the document is enough.
  await expect(page.locator('li').getByText('Message deleted')).toBeAttached();
  const question = page.waitForEvent('dialog');
  // Not awaited at once, because the page first asks whether to leave. Dismissing that question
  // keeps the page and the drawing.
  const closing = page.close({ runBeforeUnload: true });
  await (await question).dismiss();
  await closing;
  await button(page, 'Done').click();
  await expect(page.getByText('The marked-up copy is in your message. Add a note and send.')).toBeVisible();
  await expect(page.getByRole('list', { name: 'Files to send' })).toContainText('plan (marked up).pdf');
  // Typed without a click, so the message box must have the focus once the copy is attached.
  await page.keyboard.type('It drips here.');
  await page.keyboard.press('Enter');

  await ann.page.goto(`/app/chat/${id}`);
  await button(ann.page, 'Open plan (marked up).pdf').click();
  const copy = ann.page.getByRole('img', { name: 'Page 1 of 1' });
  await expect(copy).toBeVisible();
  /** Whether there is red within a part of the page. */
  const redIn = (left: number, top: number, right: number, bottom: number) =>
    copy.evaluate(
      (canvas: HTMLCanvasElement, [left = 0, top = 0, right = 1, bottom = 1]) => {
        // The canvas has a size of its own, which may differ from the one on the screen, and
        // pixels are read in the former.
        const { width, height } = canvas;
        const pixels = canvas
          .getContext('2d')
          ?.getImageData(left * width, top * height, (right - left) * width, (bottom - top) * height).data;
        // A pixel is four numbers: red, green, blue and opacity. So every fourth one from 0 is a
        // red, and the next is its green. White gives 255 - 255 = 0 and does not count, pure red
        // gives 255 and does.
        return pixels?.some((red, at) => at % 4 === 0 && red - (pixels[at + 1] ?? 0) > 100) ?? false;
      },
      [left, top, right, bottom],
    );
  // The stroke ran from 0.2 to 0.4 at a height of 0.3, so a narrow band around it must hold red.
  expect(await redIn(0.2, 0.28, 0.4, 0.32)).toBe(true);
  // The text was placed at 0.6 and 0.5, so its letters must lie just there.
  expect(await redIn(0.59, 0.47, 0.68, 0.53)).toBe(true);
  // The counterpart: above the stroke, below the text and to the left of both nothing may be red.
  // A copy that is turned or shifted wrongly would leave marks there.
  expect([await redIn(0, 0, 1, 0.27), await redIn(0, 0.56, 1, 1), await redIn(0, 0, 0.18, 1)]).toEqual([
    false,
    false,
    false,
  ]);
});

test('pictures whose line broke come by themselves, and a PDF with another try', async ({ team }) => {
  const ann = await team.join('Ann');
  const id = makeConversation([ann], { name: 'tea' });
  const plan = await PDFDocument.create();
  plan.addPage();
  await send(ann, id, { 'plan.pdf': await plan.save() });
  await send(ann, id, { 'leak.jpg': await picture('teal') });
  const { page } = ann;
  // Breaks one request whose address has a query, as the pictures of the chat have, and lets the
  // next through.
  await page.route(/files\/.*\?/, (route) => route.abort(), { times: 1 });
  const lost = page.waitForEvent('requestfailed', (request) => request.resourceType() === 'image');
  await page.goto(`/app/chat/${id}`);
  await lost;
  const leak = button(page, 'Open leak.jpg').locator('img');
  // An image that failed has a natural width of 0. Nothing is pressed here, so a positive width
  // means that the page tried again by itself.
  await expect.poll(() => leak.evaluate((img: HTMLImageElement) => img.naturalWidth)).toBeGreaterThan(0);
  // This pattern ends without a query, so it meets the PDF itself and not the pictures.
  await page.route(/files\/[^/?]+$/, (route) => route.abort(), { times: 1 });
  await button(page, 'Open plan.pdf').click();
  await expect(page.getByRole('alert')).toHaveText('The file could not be fetched.');
  await button(page, 'Try again').click();
  // The button to try again goes when the file arrives, so the pages have to take the focus.
  await expect(page.getByRole('region', { name: 'plan.pdf, 1 page' })).toBeFocused();
});

test('all pages of a fax are seen, and those of a PDF beside one that is broken', async ({ team }) => {
  const ann = await team.join('Ann');
  const id = makeConversation([ann], { name: 'tea' });
  const sheets = ['white', 'teal', 'red'].map((background) =>
    sharp({ create: { width: 173, height: 110, channels: 3, background } })
      .png()
      .toBuffer(),
  );
  // Joined as frames of one image, which are written as three pages of a single file.
  const fax = await sharp(await Promise.all(sheets), { join: { animated: true } })
    .tiff()
    .toBuffer();
  const plan = await PDFDocument.create();
  for (const text of ['one', 'two', 'three']) plan.addPage().drawText(text);
  // Without object streams the page objects stand in the file as readable text. Latin-1 turns each
  // byte into one character and back, so the parts that are not text survive the round trip.
  const whole = Buffer.from(await plan.save({ useObjectStreams: false })).toString('latin1');
  // The first part of the pattern takes as much as it can, so the number caught is the last: of "4
  // 0 R 6 0 R 8 0 R" it is 8. The change below swaps two characters for two, which keeps the
  // positions that the file lists for its objects valid.
  const last = /\/Kids \[.* (\d+) 0 R \]/.exec(whole)?.[1] ?? '';
  // What should be the last page is a text.
  const torn = Buffer.from(whole.replace(`\n${last} 0 obj\n<<`, `\n${last} 0 obj\n((`), 'latin1');
  await send(ann, id, { 'fax.tif': fax, 'plan.pdf': torn });
  const { page } = ann;
  await page.goto(`/app/chat/${id}`);
  await expect(button(page, 'Open fax.tif')).toContainText('3 pages');
  await button(page, 'Open fax.tif').click();
  await expect(page.getByRole('region', { name: 'fax.tif, 3 pages' })).toBeVisible({ timeout: 60_000 });
  await expect(page.getByRole('img', { name: 'Page 2 of 3' })).toBeVisible();
  await expectAccessible(page);
  // Both files are in one message, so the key leads from the fax straight to the PDF.
  await page.keyboard.press('ArrowRight');
  const pages = page.getByRole('region', { name: 'plan.pdf, 3 pages' });
  await expect(pages.getByRole('img', { name: 'Page 1 of 3' })).toBeVisible();
  // The list still counts three pages, and the torn one says so in its own place while the first
  // is shown.
  await pages.press('End');
  await expect(pages.getByText('This page could not be shown.')).toBeVisible();
});

test('a locked PDF says so before anybody draws on it', async ({ team }) => {
  const ann = await team.join('Ann');
  const id = makeConversation([ann], { name: 'tea' });
  const locked = await PDFDocument.create();
  locked.addPage();
  // Encrypted after its page was added and before it is saved. Such a file can still be looked at
  // here, and only marking it up fails.
  locked.encrypt({ ownerPassword: 'secret', userPassword: '' });
  await send(ann, id, { 'leak.jpg': await picture('teal'), 'plan.pdf': await locked.save() });
  const { page } = ann;
  await page.goto(`/app/chat/${id}`);
  await button(page, 'Open plan.pdf').click();
  // It scrolls by keys at once.
  await expect(page.getByRole('region', { name: 'plan.pdf, 1 page' })).toBeFocused();
  await button(page, 'Mark up plan.pdf').click();
  await expect(page.getByText('This PDF is locked or damaged, so it cannot be marked up.')).toBeVisible();
  // The button that had the focus was busy: the keys go on working all the same.
  await page.keyboard.press('Escape');
  // Escape has not closed the viewer, so this key still has something to turn: with two files it
  // leads to the picture.
  await page.keyboard.press('ArrowRight');
  await expect(page.getByRole('dialog').getByRole('heading', { name: 'leak.jpg' })).toBeVisible();
});

test('a Word document and a film of another kind get ready while one waits', async ({ team }) => {
  // Asked for first, as ffmpeg also makes the film that is sent below.
  needProgram('ffmpeg', 'soffice');
  // Has to exceed the waits inside, two of which may take up to 200 seconds.
  test.setTimeout(300_000);
  const ann = await team.join('Ann');
  const id = makeConversation([ann], { name: 'tea' });
  // The letter is HTML under the name of a Word document. The film has two seconds at ten frames
  // each, so 20 small frames.
  await send(ann, id, {
    'letter.doc': Buffer.from('<html><body><h1>Dear Ann</h1></body></html>'),
    'tape.webm': media('testsrc=size=320x240:rate=10', ...'-t 2 -f webm'.split(' ')),
  });
  const { page } = ann;
  await page.goto(`/app/chat/${id}`);
  await button(page, /^Open letter.doc/).click();
  await expect(page.getByText('Getting letter.doc ready to show…')).toBeVisible();
  await expect(page.getByRole('region', { name: 'letter.doc, 1 page' })).toBeVisible({ timeout: 200_000 });
  await page.keyboard.press('Escape');
  // The click waits for its button, so this is also the wait until the film can be played.
  await button(page, 'Play tape.webm').click({ timeout: 200_000 });
  const player = page.getByRole('group', { name: 'tape.webm' });
  // A player can be on show and stand still. A time above 0 means that the film really runs.
  await expect
    .poll(() => player.locator('video').evaluate((film: HTMLVideoElement) => film.currentTime))
    .toBeGreaterThan(0);
  await expectAccessible(page);
});

test('the next voice note that nobody has heard follows, and so does the bar', async ({ team }) => {
  needProgram('ffmpeg');
  const [ann, ben] = [await team.join('Ann'), await team.join('Ben')];
  const id = makeConversation([ann, ben], { name: 'tea' });
  // note(2) gives two seconds of a steady tone. ADTS can be written to a pipe in one go, whereas
  // MP4 normally wants to go back in its output.
  const note = (seconds: number) => media('sine=300', ...`-t ${seconds} -c:a aac -f adts`.split(' '));
  // Two seconds are soon over, so the next note follows quickly. That one lasts 30, long enough to
  // be still playing during the checks.
  await send(ann, id, { 'Voice note 1.m4a': note(2) });
  await send(ann, id, { 'Voice note 2.m4a': note(30) });
  const { page } = ben;
  await page.goto(`/app/chat/${id}`);
  const plays = button(page, 'Play voice note from Ann');
  await expect(page.getByRole('img', { name: 'Not heard yet' })).toHaveCount(2);
  await plays.first().click();
  const bar = page.getByRole('region', { name: 'Voice note playing' });
  await expect(bar).toContainText('Ann');
  // Pressing play once has to bring the count from 2 to 0, which happens only when the second note
  // starts without another press.
  await expect(page.getByRole('img', { name: 'Not heard yet' })).toHaveCount(0);
  // The first one can be played again, the second one is playing.
  await expect(plays).toHaveCount(1);
  // The length in the bar is that of the second note, so the bar has moved on with it.
  await expect(bar).toContainText('/ 0:30');
  await bar.getByRole('button', { name: 'Stop' }).click();
  await expect(bar).toBeHidden();
});

test('all pictures go into the chosen folder of the desktop app, beside what it has', async ({ team }) => {
  const ann = await team.join('Ann');
  const id = makeConversation([ann], { name: 'tea' });
  await send(ann, id, await leakPictures(3));
  const { page } = ann;
  await page.addInitScript(() => {
    const ignore = () => {};
    const bridge = { platform: 'linux', onOpen: ignore, setBadge: ignore, setTitleBar: ignore };
    // The page's own folder stands for one of the computer.
    Object.assign(window, {
      varnoDesktop: bridge,
      // Opens the folder without making it, so it has to exist before the button to save is
      // pressed. The old file written below sees to that.
      showDirectoryPicker: () =>
        navigator.storage.getDirectory().then((root) => root.getDirectoryHandle('Leaks')),
    });
  });
  await page.goto(`/app/chat/${id}`);
  // Reads the folder as names with sizes in bytes, so one comparison covers missing, surplus and
  // overwritten files.
  const sizes = () =>
    page.evaluate(async () => {
      const folder = await (await navigator.storage.getDirectory()).getDirectoryHandle('Leaks', {
        create: true,
      });
      const found: Record<string, number> = {};
      for await (const [name, file] of folder.entries()) {
        if (file instanceof FileSystemFileHandle) found[name] = (await file.getFile()).size;
      }
      return found;
    });
  await page.evaluate(async () => {
    const folder = await (await navigator.storage.getDirectory()).getDirectoryHandle('Leaks', {
      create: true,
    });
    // Differs from the new picture's name in capitals only. Many file systems take both for the
    // same file, so the new one has to step aside and becomes leak 2 (2).jpg.
    const old = await (await folder.getFileHandle('Leak 2.JPG', { create: true })).createWritable();
    await old.write('old');
    // What was written reaches the file on closing, not before.
    await old.close();
  });
  await button(page, 'Save all 3 pictures').click();
  await expect(page.getByText('3 pictures saved in the folder Leaks.')).toBeVisible();
  // Made again in the same way, so it has as many bytes as those sent. Equal sizes show that the
  // originals were saved and not smaller copies, while the old file keeps its 3 bytes.
  const { byteLength } = await picture('teal');
  expect(await sizes()).toEqual({
    'Leak 2.JPG': 3,
    'leak 1.jpg': byteLength,
    'leak 2 (2).jpg': byteLength,
    'leak 3.jpg': byteLength,
  });

  // Without a choice of folders they come as one archive.
  await page.evaluate(() => Object.assign(window, { showDirectoryPicker: undefined }));
  // Waited for before the click, or a quick download would be missed.
  const download = page.waitForEvent('download');
  await button(page, 'Save all 3 pictures').click();
  const archive = await download;
  expect(archive.suggestedFilename()).toBe('3 pictures.zip');
  const saved = unzipSync(readFileSync(await archive.path()));
  // Compares lists, not records, so the pictures must also lie in the archive in their order in
  // the message.
  expect(Object.entries(saved).map(([name, { length }]) => [name, length])).toEqual(
    names(3).map((name) => [name, byteLength]),
  );
});
