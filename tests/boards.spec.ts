/*
 * Checks a board as several pages see it: drawing, dragging, deleting and undoing, and then a cut
 * connection, a killed server, a crashed page and a deleted board. A test makes its wall directly
 * on the server, opens it by its address and acts with mouse and keys. Results are compared in up
 * to three places: the item count on a stage, the server's snapshot and the painted canvas. The
 * counts run on through a test, so steps depend on those before them.
 */
import type { APIRequestContext, Page } from '@playwright/test';
import { busyWall } from '#server/domains/boards/public/busy-wall.ts';
import { makeBoard } from '#server/domains/boards/public/make-board.ts';
import type { BoardItem, BoardSnapshot, OpenedBoard } from '#shared/records/boards.ts';
import { expectAccessible } from './support/accessible.ts';
import { ownServer } from './support/own-server.ts';
import { type Colleague, expect, test } from './support/test.ts';

/** A wall full of notes and strokes, with a quiet corner to draw in. */
function newWall({ organizationId, membershipId: hostId }: Colleague, count = 400): string {
  // The items come from a function, because the id of their page is known only when makeBoard
  // calls it with the place.
  const pages = [
    { title: 'Week', items: (place: { pageId: string; createdBy: string }) => busyWall(place, count) },
  ];
  return makeBoard({ organizationId, title: 'Planning wall', format: 'blank', hostId, pages });
}

const stageOf = (page: Page) => page.getByRole('application', { name: 'Board' });

async function openBoard(page: Page, id: string): Promise<void> {
  await page.goto(`/app/lumra/${id}`);
  await expect(page.getByRole('toolbar', { name: 'Tools' })).toBeVisible();
  // The pattern matches any text that is not empty, so this waits until the stage has a view.
  // Points pressed before that could land elsewhere on the board.
  await expect(stageOf(page)).toHaveAttribute('data-view', /./);
  // The points below are on a board of the whole width.
  await page.getByRole('complementary', { name: 'People' }).getByRole('button', { name: 'Close' }).click();
}

/** What the server holds. */
async function itemsOf(api: APIRequestContext, id: string): Promise<BoardItem[]> {
  const { key } = (await (await api.post(`/api/v1/boards/${id}/open`)).json()) as OpenedBoard;
  const { items } = (await (await api.get(`/api/j/${key}/snapshot`)).json()) as BoardSnapshot;
  // The snapshot can still hold items that are marked as deleted. They are left out so that the
  // result fits what people see.
  return items.filter(({ deleted }) => !deleted);
}

/** Draws through points of the board's part of the screen, and rests for `hold` ms before the pen leaves. */
async function draw(
  page: Page,
  points: readonly (readonly [x: number, y: number])[],
  hold = 0,
): Promise<void> {
  // The mouse moves in window coordinates, so the stage's corner is added to each point. If the
  // stage has no box, the points count from the window's corner.
  const { x = 0, y = 0 } = (await stageOf(page).boundingBox()) ?? {};
  // The first point is where the button goes down, and the rest are moved through. With a single
  // point this is a plain click, which is how the tests below place a note or end the writing.
  const [[startX, startY] = [0, 0], ...rest] = points;
  await page.mouse.move(x + startX, y + startY);
  await page.mouse.down();
  for (const [toX, toY] of rest) await page.mouse.move(x + toX, y + toY);
  // The rest has to come while the button is still down, since a held stroke is what turns into a
  // shape.
  if (hold) await page.waitForTimeout(hold);
  await page.mouse.up();
}

/**
 * Five points 30 apart with a slight wobble: x % 4 is 0, 2, 0, 2, 0 here, so line(200) goes
 * between y 200 and 202.
 */
const line = (y: number) => [300, 330, 360, 390, 420].map((x) => [x, y + (x % 4)] as const);
/**
 * The angle runs from 0 to 6.2, a little short of the full turn of about 6.28, so the ends do not
 * quite meet. Radii of 90 and 84 and a shift of 0 to 2 points make it uneven, as if drawn by hand.
 */
const circle = Array.from({ length: 41 }, (_, step) => {
  const angle = (step / 40) * 6.2;
  return [400 + 90 * Math.cos(angle) + (step % 3), 300 + 84 * Math.sin(angle)] as const;
});

/** The page in small: pixels at the edges of repainted parts may differ a little. */
const pictureOn = (page: Page) =>
  stageOf(page)
    .locator('canvas')
    .first()
    .evaluate((canvas: HTMLCanvasElement) => {
      // A quarter of the size blends neighbouring pixels. Rounding up keeps the last partial
      // column and row: a width of 1001 becomes 251.
      const [width, height] = [Math.ceil(canvas.width / 4), Math.ceil(canvas.height / 4)];
      const small = new OffscreenCanvas(width, height).getContext('2d');
      small?.drawImage(canvas, 0, 0, width, height);
      // There are four numbers for each small pixel: red, green, blue and alpha. They are copied
      // into a plain array to travel from the browser to the test.
      return Array.from(small?.getImageData(0, 0, width, height).data ?? []);
    });

async function expectSamePicture(one: Page, other: Page): Promise<void> {
  // Finds the one value that differs most, so a small wrong spot is not averaged away by a large
  // equal area. Values of 200 and 190 differ by 10 and pass; a missing value counts as 0.
  const largestDifference = async () => {
    const [a, b] = await Promise.all([pictureOn(one), pictureOn(other)]);
    return a.reduce((most, value, index) => Math.max(most, Math.abs(value - (b[index] ?? 0))), 0);
  };
  // Both pictures are taken again at each try, because the other page may paint a change later.
  await expect.poll(largestDifference, { timeout: 30_000 }).toBeLessThan(24);
}

test('two people draw on one wall', async ({ team }) => {
  const [ann, ben] = [await team.join('Ann', 'owner'), await team.join('Ben')];
  const id = newWall(ann);
  await Promise.all([openBoard(ann.page, id), openBoard(ben.page, id)]);
  await expectSamePicture(ann.page, ben.page);
  await expectAccessible(ann.page);

  await test.step('a rough circle, held, becomes an ellipse', async () => {
    await ann.page.keyboard.press('p');
    await draw(ann.page, circle, 1200);
    await expect(stageOf(ben.page)).toHaveAttribute('data-items-count', '401');
    // A higher z lies further up, and what was just added lies on top, so the first item after
    // sorting is the new one.
    const [top] = (await itemsOf(ann.api, id)).toSorted((a, b) => b.z - a.z);
    expect(top).toMatchObject({ kind: 'shape', data: { shape: 'ellipse' } });
  });

  await test.step('a note is there for both', async () => {
    await ann.page.keyboard.press('n');
    await draw(ann.page, [[700, 300]]);
    await expect(stageOf(ben.page)).toHaveAttribute('data-items-count', '402');
    const words = ann.page.getByRole('textbox', { name: 'Note text' });
    await expect(words).toBeFocused();
    // From so far away, nobody could read what they write.
    expect((await words.boundingBox())?.width).toBeCloseTo(200, 0);
    await ann.page.keyboard.type('Call the plumber');
    // A press beside it ends the writing.
    await draw(ann.page, [[560, 420]]);
    // The words reach the server some time after the press, so this asks repeatedly. It asks as
    // Ben, which shows that the note is not just Ann's.
    await expect
      .poll(async () => (await itemsOf(ben.api, id)).toSorted((a, b) => b.z - a.z)[0])
      .toMatchObject({ kind: 'note', data: { text: 'Call the plumber' } });
    await ann.page.keyboard.press('Escape');
    await expectSamePicture(ann.page, ben.page);
  });

  await test.step('hundreds of items are dragged at once', async () => {
    // The old positions are kept by id, because the order of a later snapshot should not matter.
    const before = new Map((await itemsOf(ann.api, id)).map((item) => [item.id, item]));
    await ann.page.keyboard.press('v');
    const { width = 0, height = 0 } = (await stageOf(ann.page).boundingBox()) ?? {};
    // This drag spans nearly the whole stage and draws a frame that selects what lies inside. The
    // next drag then moves the selection.
    await draw(ann.page, [
      [4, 80],
      [width - 4, height - 80],
    ]);
    // The grip at 400, 300 is the middle of the ellipse drawn earlier, which is part of the
    // selection. Taking hold of it moves everything selected.
    await draw(ann.page, [
      [400, 300],
      [430, 310],
      [460, 320],
    ]);
    await ann.page.keyboard.press('Escape');
    await expectSamePicture(ann.page, ben.page);
    const moved = (await itemsOf(ann.api, id)).filter(({ id: itemId, x }) => x !== before.get(itemId)?.x);
    expect(moved.length).toBeGreaterThan(300);
    // If the items kept their places among themselves, they share one distance and the set has one
    // entry. Rounding hides tiny remainders, so 60.0000001 and 60 count as the same.
    const distances = new Set(moved.map(({ id: itemId, x }) => Math.round(x - (before.get(itemId)?.x ?? 0))));
    expect([...distances]).toHaveLength(1);
    // And deleted.
    await draw(ann.page, [
      [4, 80],
      [width - 4, height - 80],
    ]);
    await ann.page.keyboard.press('Delete');
    // At most two digits means that fewer than 100 of the 402 items remain. Those outside the
    // frame may stay, so no exact number is asked for.
    await expect(stageOf(ben.page)).toHaveAttribute('data-items-count', /^\d{1,2}$/);
    // A single undo has to bring back the whole deletion, not one item at a time.
    await ann.page.keyboard.press('Control+z');
    await expect(stageOf(ben.page)).toHaveAttribute('data-items-count', '402');
  });

  await test.step('undo takes back one’s own stroke', async () => {
    await ann.page.keyboard.press('p');
    await draw(ann.page, line(200));
    await expect(stageOf(ben.page)).toHaveAttribute('data-items-count', '403');
    await ben.page.keyboard.press('p');
    await draw(ben.page, line(220));
    await expect(stageOf(ann.page)).toHaveAttribute('data-items-count', '404');
    // Ben drew last, so his stroke lies on top. Its id is needed because the count of 403 would be
    // the same whichever stroke went away.
    const [bens] = (await itemsOf(ann.api, id)).toSorted((a, b) => b.z - a.z);
    await ann.page.keyboard.press('Control+z');
    await expect(stageOf(ben.page)).toHaveAttribute('data-items-count', '403');
    expect((await itemsOf(ann.api, id)).map((item) => item.id)).toContain(bens?.id);
  });
});

test('what cannot be sent is kept, and arrives once', async ({ team }) => {
  const [ann, ben] = [await team.join('Ann', 'owner'), await team.join('Ben')];
  const id = newWall(ann, 50);
  await Promise.all([openBoard(ann.page, id), openBoard(ben.page, id)]);
  // The block holds for this one page. A new page in the same context can send again.
  await ann.page.route('**/ops', (route) => route.abort());
  await ann.page.keyboard.press('p');
  for (const y of [200, 230, 260]) await draw(ann.page, line(y));
  await expect(
    ann.page.getByText('Saving... your work is kept and goes up when the connection is back.'),
  ).toBeVisible();
  await expect(stageOf(ben.page)).toHaveAttribute('data-items-count', '50');
  const { page } = ann;
  // The new page shares the browser's storage with the old one, so strokes kept there can still go
  // up. It is opened before the old page closes.
  ann.page = await page.context().newPage();
  await page.close();

  await openBoard(ann.page, id);
  // Fifty items and the three strokes that were held back make 53.
  await expect(stageOf(ben.page)).toHaveAttribute('data-items-count', '53');
  await expect(stageOf(ann.page)).toHaveAttribute('data-items-count', '53');
  // Opening the board once more would show strokes that were sent twice: three repeated ones would
  // make 56.
  await openBoard(ann.page, id);
  await expect(stageOf(ann.page)).toHaveAttribute('data-items-count', '53');
  await expectSamePicture(ann.page, ben.page);
});

test('a board outlives its server', async ({ team, server, browser }) => {
  const ann = await team.join('Ann', 'owner');
  const id = newWall(ann, 50);
  // Both pages belong to Ann, and they use a server that this test can stop and start without
  // touching the shared one.
  const own = await ownServer(server, browser, [ann, ann]);
  const [here, there] = own.pages;
  await Promise.all(own.pages.map((page) => openBoard(page, id)));
  await own.kill();
  await expect(here.getByText('Reconnecting...')).toBeVisible();
  await here.keyboard.press('p');
  // Drawn while the server is down, so the 51st item can reach the other page only after both have
  // connected again.
  await draw(here, line(200));
  await own.start();
  await expect(here.getByText('Reconnecting...')).toBeHidden();
  await expect(stageOf(there)).toHaveAttribute('data-items-count', '51');
  await expectSamePicture(here, there);
  await own.end();
});

test('words that somebody is writing outlive a browser that crashes, and the board', async ({ team }) => {
  const [ann, ben] = [await team.join('Ann', 'owner'), await team.join('Ben')];
  const id = newWall(ann, 0);
  // Items whose data has no text, such as strokes, give an empty list and vanish from the result.
  const textsOf = async () =>
    (await itemsOf(ann.api, id)).flatMap(({ data }) => ('text' in data ? data.text : []));
  const write = async (page: Page, text: string) => {
    await page.keyboard.press('n');
    await stageOf(page).click({ position: { x: 300, y: 300 } });
    await expect(page.getByRole('textbox', { name: 'Note text' })).toBeFocused();
    await page.keyboard.type(text);
  };
  await openBoard(ben.page, id);
  await write(ben.page, 'Agreed: two vans');
  // The crash must not come before the words are in the browser's storage. The search goes through
  // the values, so it does not depend on the name of a key.
  await ben.page.waitForFunction(() => Object.values(localStorage).some((kept) => kept.includes('two vans')));
  // Opening this address crashes the page, so the call may fail or stay unfinished. It is
  // therefore not awaited, and its error is dropped.
  void ben.page.goto('chrome://crash').catch(() => {});
  const page = await ben.page.context().newPage();
  await openBoard(page, id);
  // Nobody opens the note again: loading the board in a new page is enough to send up the words
  // that were kept.
  await expect.poll(textsOf).toContain('Agreed: two vans');

  // The note stays open, so these words are still being written when the board is deleted.
  await write(page, 'And a trailer');
  const host = ann.page;
  await openBoard(host, id);
  await host.getByRole('button', { name: 'Delete board' }).click();
  await host.getByRole('dialog').getByRole('button', { name: 'Delete board' }).click();
  await expect(host.getByRole('heading', { name: 'Lumra' })).toBeFocused();
  await expect(page.getByRole('heading', { name: 'This board was deleted' })).toBeFocused();
  await expect(page.getByRole('textbox', { name: 'What you had written' })).toHaveValue('And a trailer');
  await expectAccessible(page);
});
