/** What the app relies on when it runs without Electron's own program. */
import { expect, test } from './support/desktop.ts';

/** What the example's preload script gives its page. */
declare const example: {
  ask: (value: unknown) => Promise<unknown>;
  askAtOnce: (value: unknown) => unknown;
  seen: () => Promise<unknown[]>;
  news: () => string[];
  fail: () => Promise<void>;
  callBack: (listener: (text: string) => void) => void;
};
/**
 * Set by the inline script of the example's page, before any test code runs in it.
 */
declare const firstSeen: { bridge: string; node: string };

// Starts the example program in place of the app for the tests below.
test.use({ main: 'tests/desktop/example/main.ts' });

test('a page is served, has its bridge at once and nothing of Node', async ({ startDesktop }) => {
  const { page: pageAt } = await startDesktop();
  const page = await pageAt('/start');
  await expect(page.getByRole('heading', { name: 'Example' })).toBeVisible();
  expect(await page.evaluate(() => firstSeen)).toEqual({ bridge: 'function', node: 'undefinedundefined' });
  // A date, an undefined and a null all come back as they went. JSON would have turned the date
  // into text and the undefined into null.
  expect(await page.evaluate(() => example.ask([1, new Date(2), undefined, { three: null }]))).toEqual({
    value: [1, new Date(2), undefined, { three: null }],
    from: 'app://varno/start?x=1#y',
  });
  expect(await page.evaluate(() => example.askAtOnce('now'))).toBe('now');
  // An error thrown in the preload script reaches the page as an ordinary rejection with its
  // message.
  expect(await page.evaluate(() => example.fail().catch(String))).toBe('Error: refused');
  // Here the page hands over a function, and the preload script has to be able to call it.
  expect(await page.evaluate(() => new Promise((resolve) => example.callBack(resolve)))).toBe('called');
  // Polled, because the news is sent only after the page has loaded.
  await expect.poll(() => page.evaluate(() => example.news())).toEqual(['loaded']);
});

test('bodies and answers stream both ways, and a listener that goes ends its stream', async ({
  startDesktop,
}) => {
  const page = await (await startDesktop()).page('/start');
  const echo = await page.evaluate(async () => {
    const parts = ['one ', 'two'];
    const body = new ReadableStream({
      // Gives one part each time the stream is asked, and closes it when `parts` is empty.
      pull: (stream) => {
        const part = parts.shift();
        if (part === undefined) stream.close();
        else stream.enqueue(new TextEncoder().encode(part));
      },
    });
    // `duplex` is required with a streamed body. The cast is there because the type may not know
    // the property.
    const request = { method: 'POST', body, duplex: 'half' } as RequestInit;
    const answer = await fetch('/echo?x=%20', request);
    return [await answer.text(), answer.headers.get('x-asked')];
  });
  // The two parts arrive joined and in order, and `%20` in the address is neither decoded nor
  // encoded twice.
  expect(echo).toEqual(['one two', 'app://varno/echo?x=%20']);
  // A handler that throws is a failed request for the page, not an answer with an error status.
  expect(await page.evaluate(() => fetch('/broken').catch((error: Error) => error.name))).toBe('TypeError');

  // More streams at once than a browser gives to one server of the web's first kind.
  const heard = await page.evaluate(async () => {
    const streams = Array.from({ length: 8 }, () => new EventSource('/count'));
    // All eight must have a message while all are open. Under the usual limit of six connections,
    // two would wait for ever and the test would time out.
    await Promise.all(
      streams.map((stream) => new Promise((resolve) => stream.addEventListener('message', resolve))),
    );
    for (const stream of streams) stream.close();
    return streams.length;
  });
  // Closing is heard later and stream by stream, so the log is polled until it has eight entries.
  await expect
    .poll(async () => (await page.evaluate(() => example.seen())).filter((one) => one === 'listener gone'))
    .toHaveLength(heard);
});

test('a page neither leaves the app nor opens what the app refuses', async ({ startDesktop }) => {
  const desktop = await startDesktop();
  const page = await desktop.page('/start');
  await page.getByRole('link', { name: 'Out' }).click();
  await page.getByRole('link', { name: 'Away' }).click();
  await page.getByRole('link', { name: 'Another window' }).click();
  expect(await page.evaluate(() => window.open('https://example.com/new'))).toBeNull();
  await expect
    .poll(() => page.evaluate(() => example.seen()))
    .toEqual([
      ['stopped', 'https://example.com/out'],
      ['stopped on the way', 'https://example.com/away'],
      ['asked to open', 'app://varno/elsewhere'],
      ['asked to open', 'https://example.com/new'],
    ]);
  expect(page.url()).toContain('/start');
  // Refused windows leave no page behind.
  expect(page.context().pages()).toHaveLength(1);

  await page.evaluate(() => window.open('/allowed', '', 'width=300,height=200')?.document.title);
  const opened = await desktop.page('/allowed');
  expect(await opened.evaluate(() => firstSeen.bridge)).toBe('function');
  // The empty object accepts the first window as it is; the second has the size asked for in
  // `window.open`.
  expect(await desktop.system.look()).toMatchObject({
    windows: [{}, { bounds: { width: 300, height: 200 } }],
  });
});

test('pages may do what the app allows and nothing more', async ({ startDesktop }) => {
  const page = await (await startDesktop()).page('/start');
  const states = await page.evaluate(() =>
    Promise.all(
      (['microphone', 'geolocation', 'notifications'] as PermissionName[]).map(
        async (name) => (await navigator.permissions.query({ name })).state,
      ),
    ),
  );
  // The microphone belongs to the `media` permission, which the example grants to its own pages.
  // The other two are not on its list.
  expect(states).toEqual(['granted', 'denied', 'denied']);
  const shared = await page.evaluate(async () => {
    const stream = await navigator.mediaDevices.getDisplayMedia();
    return stream.getVideoTracks().length;
  });
  expect(shared).toBe(1);
});

test('a second start hands its arguments over and ends', async ({ startDesktop }) => {
  const desktop = await startDesktop();
  const page = await desktop.page('/start');
  await desktop.startAgain('example://open/this');
  // The whole log is compared, so this also shows that no secret was stored without a keyring.
  await expect
    .poll(() => page.evaluate(() => example.seen()))
    .toEqual([['second start', 'example://open/this']]);
});

test('tests see and use what is around the pages', async ({ startDesktop }) => {
  const { page: pageAt, system, ended } = await startDesktop({ keyring: true });
  const page = await pageAt('/start');
  const seen = () => page.evaluate(() => example.seen());
  await expect.poll(seen).toEqual(['a secret']);
  const quit = { label: 'Quit', accelerator: 'CmdOrCtrl+Shift+Q' };
  // Only the named properties are compared, but lists have to be of equal length. “Quit” is the
  // label that comes with the role, as the example gives none.
  expect(await system.look()).toMatchObject({
    badge: 3,
    tray: { toolTip: 'Example', menu: [{ label: 'Show' }, '-', { label: 'Loud', checked: true }, quit] },
    notifications: [{ title: 'News', body: 'There is some.', silent: false }],
    windows: [{ title: 'Example', url: 'app://varno/start?x=1#y', visible: true, focused: true }],
  });
  await system.clickNotification('News');
  await expect.poll(seen).toEqual(['a secret', 'read the news']);

  // Closed to the tray, the page goes on and knows that nobody looks at it.
  await system.useWindow(1, 'close');
  expect(await system.look()).toMatchObject({ windows: [{ visible: false, focused: false }] });
  // Polled, since the page learns of the change later than the window does.
  await expect.poll(() => page.evaluate(() => document.hasFocus())).toBe(false);
  await system.press('tray', 'Show');
  expect(await system.look()).toMatchObject({ windows: [{ visible: true, focused: true }] });
  await expect.poll(() => page.evaluate(() => document.hasFocus())).toBe(true);

  // A mailto link is a navigation too, and is stopped and logged like any other.
  await page.getByRole('link', { name: 'Write' }).click();
  await expect.poll(seen).toContainEqual(['stopped', 'mailto:ann@example.com']);
  await page.getByRole('link', { name: 'Out' }).click({ button: 'right' });
  await expect.poll(async () => (await system.look()).contextMenu).toHaveLength(4);
  await system.press('context', 'Copy address');
  // Choosing an entry closes the menu, so none is left to look at.
  expect(await system.look()).toMatchObject({ clipboard: 'https://example.com/out', contextMenu: [] });
  await page.getByLabel('Field').focus();
  // The role acts on whatever has the focus, so the field is focused first. The right click then
  // reports its text as selected.
  await system.press('app', 'Edit', 'Select All');
  await page.getByLabel('Field').click({ button: 'right' });
  await expect
    .poll(async () => (await system.look()).contextMenu)
    .toContainEqual({ label: 'true some text', enabled: false });

  await page.getByLabel('Field').fill('');
  await page.keyboard.type('axb');
  await expect(page.getByLabel('Field')).toHaveValue('ab');

  // The page may be gone before it has told that the keys were pressed.
  page.keyboard.press('Control+Shift+Q').catch(() => {});
  // An exit code of 0 shows that quitting gets past the listener that otherwise turns closing into
  // hiding.
  expect(await ended).toBe(0);
});
