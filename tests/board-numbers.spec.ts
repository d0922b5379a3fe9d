/** A budget meeting: numbers of another program on a board, the board on a screen and in a call, its PDF in a chat. */
import type { Locator, Page } from '@playwright/test';
import jsQR from 'jsqr';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import type { BoardSnapshot, ItemOf, OpenedBoard, ReportData, TvPairing } from '#shared/records/boards.ts';
import { expectAccessible } from './support/accessible.ts';
import { withDevices } from './support/calls/devices.ts';
import { type Colleague, expect, test } from './support/test.ts';

test.use(withDevices);
// Several people, a screen and a server that draws.
test.describe.configure({ timeout: 240_000 });
test.use({ actionTimeout: 30_000 });

/**
 * The board tells its state in attributes of this element, such as how many items it has, its view
 * and whether it follows somebody. The tests read those.
 */
const stageOf = (page: Page) => page.getByRole('application', { name: 'Board' });
/**
 * Takes a page or a part of it, so that a press can be kept inside a dialog. `exact` keeps
 * “Budget” or “Cancel” from matching longer names.
 */
const button = (page: Page | Locator, name: string) => page.getByRole('button', { name, exact: true });

/** As German programs write it: with a title, semicolons, and not in UTF-8. */
const january =
  'Budget 2027, Büro\nKonto;Plan;Actual\nLöhne;12.000,50;13.500\nMiete;2.000;1.500\nTee;100;102\n';
/**
 * One value differs, the actual one for “Löhne”: 13.500 goes down to 11.500, which tells the new
 * numbers from those in the history.
 */
const february = january.replace('13.500', '11.500');
/**
 * In latin1 an “ö” is the single byte 0xF6, which is not valid UTF-8 in these words. Whatever
 * reads the file has to notice, or “Löhne” comes out garbled.
 */
const csv = (name: string, text: string) => ({
  name,
  mimeType: 'text/csv',
  buffer: Buffer.from(text, 'latin1'),
});

async function newBoard({ api }: Colleague, finishTo: string): Promise<string> {
  const data = { title: 'Budget', format: 'blank', finishTo };
  return ((await (await api.post('/api/v1/boards', { data })).json()) as { id: string }).id;
}

/**
 * Reads the board with a key and no cookies, so it gives what the holder of that key gets to see:
 * the data of the first report, or undefined while there is none.
 */
async function cardOn(address: string, key: string): Promise<ItemOf<'report'>['data'] | undefined> {
  const { items } = (await (await fetch(`${address}/api/j/${key}/snapshot`)).json()) as BoardSnapshot;
  return items.find((item): item is ItemOf<'report'> => item.kind === 'report')?.data;
}

async function chooseFile(dialog: Locator, name: string, file: ReturnType<typeof csv>): Promise<void> {
  // Waiting begins before the press and is awaited after it, because an event that comes while
  // nobody listens is missed.
  const chooser = dialog.page().waitForEvent('filechooser');
  await button(dialog, name).click();
  await (await chooser).setFiles(file);
}

/** Phones read any code; this reader takes some only when they are larger or smaller. */
const QR_SIZES = [320, 300, 280, 360, 240];

/** Where a QR code leads to. */
async function addressIn(code: Locator): Promise<string | undefined> {
  for (const size of QR_SIZES) {
    // Redraws the code at this size inside the page and hands the pixels out as a plain array,
    // four numbers for each: 320 × 320 gives 409,600. The first size that can be read ends the
    // loop.
    const pixels = await code.evaluate((canvas, size) => {
      const paper = new OffscreenCanvas(size, size).getContext('2d');
      paper?.drawImage(canvas as HTMLCanvasElement, 0, 0, size, size);
      return Array.from(paper?.getImageData(0, 0, size, size).data ?? []);
    }, size);
    const found = jsQR(Uint8ClampedArray.from(pixels), size, size)?.data;
    if (found) return found;
  }
  return undefined;
}

test('numbers come from a file, are updated by the next one, and go where the board goes', async ({
  team,
  browser,
  server,
}) => {
  const [ann, gus] = [await team.join('Ann', 'owner'), await team.join('Gus', 'guest')];
  const { page } = ann;
  const finishTo = makeConversation([ann, gus], { name: 'budget' });
  const boardId = await newBoard(ann, finishTo);
  const open = await ann.api.post(`/api/v1/boards/${boardId}/open`);
  const { key } = (await open.json()) as OpenedBoard;
  const card = async () => (await cardOn(server.address, key)) as ReportData | undefined;
  await page.goto(`/app/lumra/${boardId}`);
  const dialog = page.getByRole('dialog');

  await test.step('the headings are found, and lines say how they stand', async () => {
    await button(page, 'Numbers').click();
    await expectAccessible(page);
    await chooseFile(dialog, 'Choose a file', csv('january.csv', january));
    await expect(dialog.getByText('We found the heading row (row 2).')).toBeVisible();
    // “Löhne” with 13,500 against 12,000.50 is over, “Miete” with 1,500 against 2,000 is under.
    // “Tee” is 2 above its 100 and still counts as on plan, so a small difference is let pass.
    await expect(dialog.getByText('Over 1 · Under 1 · On plan 1')).toBeVisible();
    await expectAccessible(page);
    await button(dialog, 'Put it on the board').click();
    await expect(dialog).toHaveCount(0);
    await expect(stageOf(page)).toHaveAttribute('data-items-count', '1');
    // “12.000,50” has become 12000.5: the point groups thousands and the comma marks decimals. It
    // is polled, as the card may reach the server later than the page shows it.
    await expect.poll(async () => (await card())?.rows[0]?.cells).toEqual(['Löhne', 12_000.5, 13_500]);
  });

  const middle = async () => {
    // Without a box both sizes fall back to 0. A click's position counts from the element's own
    // corner, so the x and y of the box are left out.
    const { width = 0, height = 0 } = (await stageOf(page).boundingBox()) ?? {};
    return { x: width / 2, y: height / 2 };
  };
  const openCard = async () => {
    // Fitting the page first brings the card to where the double click lands, whatever the view
    // was before.
    await page.getByTitle('Fit the page').click();
    await stageOf(page).dblclick({ position: await middle() });
  };

  await test.step('next month’s file makes the card new, and it says what was there before', async () => {
    await openCard();
    await chooseFile(dialog, 'Choose a file', csv('february.csv', february));
    // For a card that exists, choosing the file is enough: the dialog closes without a further
    // press.
    await expect(dialog).toHaveCount(0);
    await expect.poll(async () => (await card())?.rows[0]?.cells[2]).toBe(11_500);
    expect((await card())?.history[0]?.rows[0]?.cells[2]).toBe(13_500);
  });

  await test.step('typed lines are not lost by a press beside them', async () => {
    await button(page, 'Numbers').click();
    await dialog.getByRole('button', { name: /^Type the numbers/ }).click();
    await dialog.getByRole('textbox', { name: 'Line, line 1' }).fill('Coffee');
    // Escape brings up a question instead of closing. `last()` picks the button of that question,
    // should the dialog behind it have one of the same name.
    await page.keyboard.press('Escape');
    await button(dialog, 'Cancel').last().click();
    await expect(dialog.getByRole('textbox', { name: 'Line, line 1' })).toHaveValue('Coffee');
    await page.reload();
    await button(page, 'Numbers').click();
    await expect(dialog.getByRole('textbox', { name: 'Line, line 1' })).toHaveValue('Coffee');
    await expectAccessible(page);
    await page.keyboard.press('Escape');
    await button(dialog, 'Discard').last().click();
    await expect(dialog).toHaveCount(0);
  });

  await test.step('visitors see that there are numbers, and not which', async () => {
    const asHost = {
      method: 'PATCH',
      headers: { 'x-ketto-request': '1', 'content-type': 'application/json' },
    };
    // A plain fetch without cookies: the key in the address, which Ann got on opening the board,
    // is what lets it change the board.
    await fetch(`${server.address}/api/j/${key}/board`, { ...asHost, body: '{"visitorMode":"watch"}' });
    const share = await ann.api.post(`/api/v1/boards/${boardId}/share`, { data: { code: 'new' } });
    const { code } = (await share.json()) as { code: string };
    const data = { key: code, name: 'Vera' };
    const joined = (await (await ann.api.post('/api/j/join', { data })).json()) as OpenedBoard;
    // `toEqual` allows no further fields, so neither rows nor history may come along. The title is
    // still that of the first file.
    expect(await cardOn(server.address, joined.key)).toEqual({ title: 'january', locked: true });
  });

  await test.step('a screen on the wall gets the board from whoever scans its code', async () => {
    // A new context has none of Ann's cookies, so nobody is signed in on the screen.
    const tv = await (
      await browser.newContext({ baseURL: server.address, viewport: { width: 1920, height: 1080 } })
    ).newPage();
    await tv.goto('/tv?shell=tizen');
    const code = tv.getByRole('img', { name: 'Scan with your phone to send a board here' });
    await expect(code).toBeVisible();
    await expectAccessible(tv);
    const address = await addressIn(code);
    const shown = await tv.getByLabel('Pairing code').textContent();
    // The code is shown in two groups and stands in the address without the space: “1234 5678”
    // would become 12345678.
    expect(address).toBe(`${server.address}/app/lumra?tv=${shown?.replace(' ', '')}`);
    await page.goto(address ?? '');
    // The pattern ends right after the path, so the pairing code must have gone from the address
    // again.
    await expect(page).toHaveURL(/\/app\/lumra$/);
    await button(page, 'Show on the TV').click();
    await expect(page).toHaveURL(new RegExp(boardId));
    await expect(stageOf(tv)).toHaveAttribute('data-items-count', '1');
    await expectAccessible(tv);
    const fitted = await stageOf(tv).getAttribute('data-view');
    // Sends a key that can be told by its number alone. Here 404 changes the view, 403 brings the
    // fitted one back, and 10009 leaves the board for a pairing code.
    const remote = (keyCode: number) =>
      tv.evaluate((code) => {
        const event = new KeyboardEvent('keydown', { key: 'Unidentified', bubbles: true, cancelable: true });
        Object.defineProperty(event, 'keyCode', { value: code });
        document.body.dispatchEvent(event);
      }, keyCode);
    await remote(404);
    await expect(stageOf(tv)).not.toHaveAttribute('data-view', fitted ?? '');
    await remote(403);
    await expect(stageOf(tv)).toHaveAttribute('data-view', fitted ?? '');
    await remote(10_009);
    // The dots fill the place until a code has come, so they do not count as one.
    await expect(tv.getByLabel('Pairing code')).not.toHaveText('···· ····');
    await tv.context().close();
  });

  await test.step('the host is asked before guests get numbers, and the PDF lies in the chat', async () => {
    await button(page, 'Finish board').click();
    await expect(dialog.getByText('You can send the PDF to #budget.')).toBeVisible();
    await button(dialog, 'Finish and send the PDF').click();
    // Gus, who joined as a guest, is in #budget, so this question comes between the press and the
    // sending.
    await expect(dialog.getByText('You are sharing confidential numbers')).toBeVisible();
    await expectAccessible(page);
    await button(dialog, 'Send anyway').click();
    await expect(page).toHaveURL(/\/app\/lumra$/);
    await page.goto(`/app/chat/${finishTo}`);
    await expect(page.getByText('Budget.pdf')).toBeVisible({ timeout: 60_000 });
    await page.goto(`/app/lumra/${boardId}`);
    await expect(page.getByText('This board has finished. The PDF is in #budget.')).toBeVisible();
    await expectAccessible(page);
    // Taken away by oneself, it is the same.
    const download = page.waitForEvent('download');
    await button(page, 'Export PDF').click();
    expect((await download).suggestedFilename()).toBe('Budget.pdf');
  });
});

test('a screen that lost its board shows a new code', async ({ team, browser, server }) => {
  const ann = await team.join('Ann', 'owner');
  const boardId = await newBoard(ann, makeConversation([ann], { name: 'plans' }));
  const { key } = (await (await ann.api.post(`/api/v1/boards/${boardId}/open`)).json()) as OpenedBoard;
  const tv = await (await browser.newContext({ baseURL: server.address })).newPage();
  // Listened for before the page is opened, as the request goes out while it loads. The code is
  // taken from the answer, which spares reading it off the screen.
  const started = tv.waitForResponse('**/tv/start');
  await tv.goto('/tv');
  const { pairCode } = (await (await started).json()) as TvPairing;
  await ann.api.post(`/api/j/${key}/tv`, { data: { pairCode } });
  await expect(stageOf(tv)).toBeVisible();
  await expect(tv.getByText('Press OK for view options')).toBeVisible();
  await ann.api.delete(`/api/v1/boards/${boardId}`);
  await expect(tv.getByText('This board was deleted')).toBeVisible();
  // Nobody touches the screen: after telling of the deletion it must come back to a code by
  // itself.
  await expect(tv.getByLabel('Pairing code')).toBeVisible({ timeout: 15_000 });
  await tv.context().close();
});

test('a board in a call is the same for everyone, and follows whoever presents it', async ({ team }) => {
  const [ann, ben, gus] = [await team.join('Ann'), await team.join('Ben'), await team.join('Gus', 'guest')];
  const channel = makeConversation([ann, ben, gus], { name: 'roof' });
  await newBoard(ann, channel);
  const people = [ann, ben, gus];
  // Everybody has the channel open before the call starts, so that “Accept” can be pressed there.
  await Promise.all(people.map(({ page }) => page.goto(`/app/chat/${channel}`)));
  await button(ann.page, 'Start a call').click();
  await button(ben.page, 'Accept').click();
  await button(gus.page, 'Accept').click();
  await button(ann.page, 'Present a file').click();
  await button(ann.page, 'Lumra board').click();
  await expectAccessible(ann.page);
  await button(ann.page, 'Budget').click();
  await expect(stageOf(ann.page)).toBeVisible();
  const follows = stageOf(ben.page);
  // Any value that is not empty will do: it shows that Ben's board follows somebody.
  await expect(follows).toHaveAttribute('data-following', /./);
  // Gus is in the call, but as a guest he gets this line of text in place of the board.
  await expect(
    gus.page.getByText('A Lumra board is being presented: Budget. Only people in this vavado can see it.'),
  ).toBeVisible();
  await expectAccessible(ben.page);
  // “n” and a click put an item on Ann's board, and the typing goes into it. The count of 1 on
  // Ben's side shows that it has arrived there.
  await ann.page.keyboard.press('n');
  await stageOf(ann.page).click({ position: { x: 300, y: 120 } });
  await ann.page.keyboard.type('Slates');
  await expect(follows).toHaveAttribute('data-items-count', '1');
});
