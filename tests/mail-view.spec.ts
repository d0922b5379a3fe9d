/** How e-mails show, on a page of their own that takes any HTML, also such as the server would never hand out. */
import { expect, type Page, test } from '@playwright/test';
import { build, type PreviewServer, preview } from 'vite';
import { cleanHtml } from '#server/domains/mail/reading/clean-html.ts';
import { endlessMails, hostileMails } from '#server/domains/mail/reading/hostile-mails.ts';

/**
 * Set once for each worker before its tests; openMail reads the address from it.
 */
let server: PreviewServer;

test.beforeAll(async () => {
  // Build and preview share these settings, so the preview serves just what was built. The output
  // folder is taken from the root, two levels up, and carries the worker's index: workers side by
  // side write to mail-0 and mail-1 and do not overwrite each other.
  const site = {
    root: 'tests/mail-page',
    logLevel: 'error',
    build: { outDir: `../../.cache/mail-${test.info().parallelIndex}` },
  } as const;
  await build(site);
  // As the app's own pages come.
  const headers = { 'referrer-policy': 'same-origin' };
  // Port 0 lets the system choose a free port, so the real address is known only from
  // resolvedUrls.
  server = await preview({ ...site, preview: { port: 0, headers } });
});

test.afterAll(() => server.close());

/**
 * Loads the page afresh and then hands it the email. The wait is needed because showMail appears
 * only after the page's first render. The HTML travels as an argument, since the inner function
 * runs in the browser and cannot reach the test's variables.
 */
async function openMail(page: Page, html: string): Promise<void> {
  await page.goto(server.resolvedUrls?.local[0] ?? '');
  await page.waitForFunction(() => 'showMail' in window);
  await page.evaluate((html) => window.showMail({ html }), html);
}

/**
 * Each hostile kind is tried twice, with the browser's Sanitizer and without it; the endless mails
 * only once. Three hostile kinds, for example, would make 3 × 2 + 1 = 7 tests.
 */
const cases = [
  ...Object.entries(hostileMails).flatMap(([kind, mails]) => [
    { kind, mails, cleans: true },
    { kind: `${kind}, in a browser without a cleaning of its own`, mails, cleans: false },
  ]),
  { kind: 'what keeps browsers busy', mails: endlessMails, cleans: true },
];

for (const { kind, mails, cleans } of cases) {
  test(`hostile e-mails do nothing: ${kind}`, async ({ page }) => {
    // An init script runs before the page's own scripts, so they never get to see the Sanitizer.
    if (!cleans) await page.addInitScript(() => Reflect.deleteProperty(window, 'Sanitizer'));
    const happened: string[] = [];
    // The exposed function carries word from the browser into this list. Since alert is replaced
    // before the page loads, a script in an email that calls it leaves an entry here instead of
    // stopping the page with a dialog.
    await page.exposeFunction('tell', (what: string) => happened.push(what));
    await page.addInitScript(() => {
      window.alert = () => (window as unknown as { tell: (what: string) => void }).tell('a script ran');
    });
    // A harmless email first shows that the page works at all; otherwise a page that shows nothing
    // would pass. The listeners below come after it, so that the page's own loading is not
    // counted.
    await openMail(page, '<p>Hello</p>');
    await expect(page.getByText('Hello')).toBeVisible();
    // Makes sure that the browser really is in the state the case is about. Without this check, a
    // browser that lacks the Sanitizer would run the same case twice unnoticed.
    expect(await page.evaluate(() => 'Sanitizer' in window)).toBe(cleans);
    page.on('request', (request) => happened.push(`asked for ${request.url()}`));
    page.on('framenavigated', (frame) => happened.push(`went to ${frame.url()}`));
    page.on('popup', (popup) => happened.push(`opened ${popup.url()}`));

    for (const mail of mails) {
      // Every email is shown raw and as the server's cleaning leaves it, so the view has to hold
      // on its own as well. Where the cleaning returns nothing, an empty email is shown.
      for (const html of [mail, cleanHtml(mail)?.html ?? '']) {
        await page.evaluate((html) => window.showMail({ html }), html);
        // What fails to load, or begins to move, tells so a little later.
        await page.waitForTimeout(20);
        const covered = await page.evaluate(() =>
          ['h1', 'main > button'].filter((selector) => {
            // The heading above the email and the button below it must be the topmost element at
            // their own place. An email that lays something over them would catch the clicks meant
            // for the app.
            const element = document.querySelector(selector);
            element?.scrollIntoView();
            // Measured after scrolling, because elementFromPoint counts from the visible area and
            // finds nothing outside it. A box at x 16, y 20 with height 40 is tested at the point
            // (18, 40).
            const { x = 0, y = 0, height = 0 } = element?.getBoundingClientRect() ?? {};
            return document.elementFromPoint(x + 2, y + height / 2) !== element;
          }),
        );
        // The HTML stands on both sides only so that a failure shows which email it was. The list
        // is never emptied, as its first entry already ends the test.
        expect({ mail: html, happened, covered }).toEqual({ mail: html, happened: [], covered: [] });
      }
    }
  });
}

test('boxes in boxes never keep the app from working', async ({ page }) => {
  await openMail(page, '');
  for (const style of ['display:grid', 'columns:2', 'display:inline-block', 'filter:blur(50px)']) {
    // None of the 900 boxes is closed, so each lies inside the one before. Layouts that measure
    // their content several times per level can take far too long at such a depth; the click has
    // to get through within three seconds.
    const html = cleanHtml(`<div style="${style}">a`.repeat(900))?.html ?? '';
    await page.evaluate((html) => window.showMail({ html }), html);
    await page.getByRole('button', { name: 'The app' }).click({ timeout: 3000 });
  }
});

const REMOTE = 'https://shop.example/';

test('pictures wait until the person asks, and their sender learns nothing more', async ({ page }) => {
  const asked: string[] = [];
  // Every request to the shop is noted and answered here, so nothing goes out to the network. A
  // referer would follow the address after a space; without one, trim leaves the bare address that
  // the last line expects.
  await page.route(`${REMOTE}**`, async (route) => {
    asked.push(`${route.request().url()} ${route.request().headers().referer ?? ''}`.trim());
    await route.fulfill({ status: 404 });
  });
  // Two ways to a remote picture, an image and a background in a style. Both have to wait, and
  // both have to come after the click.
  const html = `<img src="${REMOTE}a" alt="Our shop"><p style="background:url(${REMOTE}b)">Sale</p>`;
  await openMail(page, cleanHtml(html)?.html ?? '');
  await expect(page.getByText(/^Pictures from the internet are hidden/)).toBeVisible();
  await expect(page.getByText('Sale')).toBeVisible();
  // Checked only after the text is visible, when the email has been drawn and would have asked
  // already.
  expect(asked).toEqual([]);
  await page.getByRole('button', { name: 'Show pictures' }).click();
  await expect(page.getByText(/^Pictures from the internet are hidden/)).toBeHidden();
  // The requests come in their own time and in no fixed order, so the list is polled and sorted.
  await expect.poll(() => asked.toSorted()).toEqual([`${REMOTE}a`, `${REMOTE}b`]);
});

test('earlier messages fold, and nothing is built anew while the e-mail stays the same', async ({ page }) => {
  // The quote insists on being displayed, so the folding has to win against the email's own
  // !important.
  const old = '<blockquote type="cite" style="display:block!important">See you on Monday.</blockquote>';
  await openMail(page, `<p>Thank you!</p><br>${old}`);
  await expect(page.getByText('Thank you!')).toBeVisible();
  await expect(page.getByText('See you on Monday.')).toBeHidden();
  await page.getByRole('button', { name: 'Show earlier messages' }).click();
  await expect(page.getByText('See you on Monday.')).toBeVisible();

  const paragraph = await page.getByText('Thank you!').elementHandle();
  // The empty list of files is a new array with the same content, and only the size differs. Once
  // the larger font shows that the change has arrived, the paragraph held from before must still
  // be in the document: a rebuilt email would have left it detached.
  await page.evaluate(() => window.showMail({ files: [], size: 'larger' }));
  await expect(page.getByText('Thank you!')).toHaveCSS('font-size', '20px');
  expect(await paragraph?.evaluate((element) => element.isConnected)).toBe(true);

  await page.getByRole('button', { name: 'Hide earlier messages' }).click();
  await expect(page.getByText('See you on Monday.')).toBeHidden();
  // A printed page has no buttons to press, so the folded part opens by itself and its button
  // goes.
  await page.evaluate(() => window.showMail({ print: true }));
  await expect(page.getByText('See you on Monday.')).toBeVisible();
  await expect(page.getByRole('button', { name: /earlier messages/ })).toBeHidden();
});

const lines = (text: string, count: number) => `<p>${text}</p>`.repeat(count);
const rows = (cells: string, count: number) => `<tr>${cells}</tr>`.repeat(count);
/**
 * The first three can be shown from the top before the rest is there. In the others, something at
 * the end would change or stand beside what is already visible: a wide last row moves the columns
 * of 600 rows, and :last-child fits another line once more follow.
 */
const longMails = {
  'a newsletter': `<table width="600">${rows('<td width="96"><img alt="Tap" width="72" data-remote-src="https://a.example/b"><td><b>New</b><br>See <a href="https://a.example">our shop</a>.', 300)}</table>`,
  'a letter': 'It still drips.<br><br>'.repeat(900),
  'an answer above a long thread': `<p>Thank you!</p><div class="gmail_quote">${lines('Old', 1500)}</div>`,
  'a table whose last row is the widest': `<table border=1>${rows('<td>1<td>Tap', 600)}${rows('<td>Altogether<td>Much more than what stands above', 1)}</table>`,
  'a table with another column below': `<table border=1 width="600">${rows('<td>1<td>Tap', 600)}${rows('<td>1<td>2<td>3', 1)}</table>`,
  'something in the middle beside a long text': `<table><tr><td>Beside<td>${lines('Text', 1500)}</table>`,
  'something after a long text, and beside it': `<div style="float:left;width:300px">${lines('Text', 1500)}</div><div style="float:left">Beside</div>`,
  'a last part that lies above the first': `${lines('Text', 1500)}<div><b style="position:absolute;top:0;left:300px">Above</b></div>`,
  'a wide part below': `${lines('Text', 1500)}<div style="width:720px;background:red">Wide</div>`,
  'styles for what comes last': `<style>p:last-child{color:red}p:nth-last-child(odd){color:blue}</style>${lines('Text', 1500)}`,
};

test('the beginning of a long e-mail shows first where it stays as it is, and looks the same afterwards', async ({
  page,
}) => {
  // What comes after the first frame waits for the picture of it.
  await page.addInitScript(() => {
    const later = window.setTimeout;
    const held: (() => void)[] = [];
    Object.assign(window, {
      // Only timers without a delay are held; any with a number, even 0, run as usual. letGo
      // empties the list before it calls what was in it, so a callback that asks for another such
      // timer waits for the next letGo.
      setTimeout: (act: () => void, ms?: number) => (ms === undefined ? held.push(act) : later(act, ms)),
      letGo: () => held.splice(0).map((act) => act()),
    });
  });
  await page.setViewportSize({ width: 700, height: 900 });
  const rest = page.locator('.halvo-stand-in');
  const inTwoSteps: string[] = [];
  for (const [name, mail] of Object.entries(longMails)) {
    await openMail(page, cleanHtml(mail)?.html ?? '');
    await page.locator('.mail-fit > *').first().waitFor({ state: 'attached' });
    // The callback in the second frame runs after the first frame has been through layout and
    // drawing, so the picture below shows the beginning of the email.
    await page.evaluate(
      () => new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve))),
    );
    const first = await page.screenshot();
    if ((await rest.count()) > 0) inTwoSteps.push(name);
    await page.evaluate('letGo()');
    await expect(rest).toHaveCount(0);
    // The pictures are compared byte for byte, so a shift by one pixel when the rest arrives is
    // enough to fail.
    expect((await page.screenshot()).equals(first), name).toBe(true);
  }
  // The names keep the order of longMails, so moving an entry there changes this list too.
  expect(inTwoSteps).toEqual(['a newsletter', 'a letter', 'an answer above a long thread']);
});

test('an e-mail that is a little too wide becomes smaller, but never tiny', async ({ page }) => {
  await page.setViewportSize({ width: 662, height: 600 });
  const zoomAt = async (width: number, print = false) => {
    await page.evaluate(
      ({ width, print }) => window.showMail({ html: `<div style="min-width:${width}px">Wide</div>`, print }),
      { width, print },
    );
    // Without a zoom the style is an empty string, which Number turns into 0; 0 below therefore
    // means full size.
    return Number(await page.getByText('Wide').evaluate(({ parentElement }) => parentElement?.style.zoom));
  };
  await openMail(page, '');
  expect(await zoomAt(500)).toBe(0);
  // 600 / 620 is 0.968, so the email has about 600 pixels of room. At 500 it fits and stays as it
  // is. At 800 it would need 0.75, but the zoom stops at 0.85. In print it is not made smaller.
  expect(await zoomAt(620)).toBeCloseTo(0.968, 2);
  expect(await zoomAt(800)).toBe(0.85);
  expect(await zoomAt(800, true)).toBe(0);
});

test('links open beside the app, and numbers and addresses get their buttons', async ({ page, context }) => {
  // Set on the context, because the link opens a page of its own, which a route on this page would
  // not cover.
  await context.route(`${REMOTE}**`, (route) => route.fulfill({ body: 'The shop' }));
  await openMail(page, `<a href="${REMOTE}">Shop</a><p>Call 415-555-2671 or write to bob@mail.example.</p>`);
  // The wait for the popup has to begin before the click that opens it.
  const opened = page.waitForEvent('popup');
  await page.getByRole('link', { name: 'Shop', exact: true }).click();
  await expect((await opened).getByText('The shop')).toBeVisible();
  // The opened page gets no hold on the app's window and does not learn where the visitor came
  // from.
  expect(await (await opened).evaluate(() => [window.opener, document.referrer])).toEqual([null, '']);
  const button = (name: string) => page.getByLabel(name, { exact: true });
  await expect(button('Open Shop')).toHaveAttribute('href', REMOTE);
  // The number is written without a country, and the link puts +1 in front: 415-555-2671 becomes
  // +14155552671.
  await expect(button('Call 415-555-2671')).toHaveAttribute('href', 'tel:+14155552671');
  await expect(button('Text 415-555-2671')).toBeVisible();
  await expect(button('Email bob@mail.example')).toHaveAttribute('href', 'mailto:bob@mail.example');
});
