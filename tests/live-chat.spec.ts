/** From the line on a website to the conversation with its visitor. */
import type { Browser, Page } from '@playwright/test';
import { expectAccessible } from './support/accessible.ts';
import { loseAnswers } from './support/lose-answers.ts';
import { expect, test } from './support/test.ts';
import { findsWebsites, openWebsite } from './support/website.ts';

// One test below gives its visitor an address abroad through x-forwarded-for. For that the server
// gets a list of countries, and this machine as a proxy.
test.use({
  launchOptions: findsWebsites,
  serverSettings: { VARNO_COUNTRY_LIST: 'tests/support/countries.mmdb', VARNO_PROXIES: '127.0.0.1' },
});

/**
 * To be called before the page loads the website. It resolves with the first answer for the design
 * whatever its status, so a refusal can be checked too.
 */
const asked = (page: Page) => page.waitForResponse((answer) => answer.url().endsWith('/design'));
const bubbleOn = (page: Page) => page.locator('#halvovarno-lc button');
/**
 * Looks the frame up anew at each use, so one chat constant still works after the visitor has gone
 * to another page.
 */
const chatOn = (page: Page) => page.frameLocator('#halvovarno-lc iframe');

/** A photo that is one. */
const photo = {
  name: 'boiler.png',
  mimeType: 'image/png',
  buffer: Buffer.from(
    'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
    'base64',
  ),
};

/** Somebody else's browser on the website; `from`: their network address. */
async function visit(browser: Browser, address: string, from?: string): Promise<Page> {
  // A new context shares no cookies or storage with the team's pages. The width of 1100 is what
  // the distance of the bubble is measured against later.
  const context = await browser.newContext({ viewport: { width: 1100, height: 800 } });
  if (from) {
    // Only the chat's own requests get the header, on top of those they have. The route is set
    // before the first navigation, so that the very first request carries it.
    await context.route('**/api/lc/**', (route) =>
      route.continue({ headers: { ...route.request().headers(), 'x-forwarded-for': from } }),
    );
  }
  const page = await context.newPage();
  await page.goto(address);
  return page;
}

test('a visitor of the website talks with the team, and finds the chat again on its next page', async ({
  browser,
  team,
}) => {
  test.slow();
  const { page: owner } = await team.join('Ann', 'owner');
  const { page: ben } = await team.join('Ben');
  await owner.setViewportSize({ width: 1400, height: 900 });
  await owner.goto('/app/live-chat');
  const line = await owner.getByText('data-widget').innerText();
  // Websites have rules like this one.
  const website = await openWebsite(() => `<style>div:empty { display: none }</style>${line}${line}`);
  const shop = `http://shop.example:${website.port}`;

  // Starts on an empty page, because the wait for the answer needs a page and must begin before
  // the website loads.
  const visitor = await visit(browser, 'about:blank');
  const isOff = asked(visitor);
  await visitor.goto(shop);
  // The answer is awaited first: a count of 0 would also be true before the script had done
  // anything.
  expect((await isOff).status()).toBe(404);
  await expect(bubbleOn(visitor)).toHaveCount(0);

  await owner.getByRole('checkbox', { name: 'Show the chat bubble on our website' }).check();
  const distance = owner.getByRole('spinbutton', { name: 'Distance from the side (px)' });
  // The first number past the limit: 120 would be taken, 121 has to be refused with a message.
  await distance.fill('121');
  const save = owner.getByRole('button', { name: 'Save', exact: true });
  await save.click();
  await expect(owner.getByText('A whole number from 0 to 120.')).toBeVisible();
  await distance.fill('24');
  // Typed with a slash at the end, as people copy an address. The bubble must still appear on the
  // website afterwards.
  await owner.getByRole('textbox', { name: 'Websites' }).fill(`${shop}/`);
  await save.click();
  await expect(owner.getByText('Saved', { exact: true })).toBeVisible();
  const preview = owner.frameLocator('iframe[title="Preview"]');
  // Typed after the saving, so the preview shows what stands in the form and not what is stored.
  await owner.getByRole('textbox', { name: 'Greeting' }).fill('Good day!');
  await expect(preview.getByText('Good day!')).toBeVisible();
  await expectAccessible(owner);

  await visitor.reload();
  await expect(bubbleOn(visitor)).toHaveCount(1);
  const place = await bubbleOn(visitor).boundingBox();
  // The space between the bubble's right edge and the window's: a bubble 60 wide would start at
  // 1016, and 1100 − 1076 = 24. Without a box the sum is 1100, and the test fails.
  expect(1100 - ((place?.x ?? 0) + (place?.width ?? 0))).toBe(24);
  // The frame does not exist until the first click, so a website whose visitors never open the
  // chat does not load it.
  await expect(visitor.locator('#halvovarno-lc iframe')).toHaveCount(0);
  await bubbleOn(visitor).click();
  const chat = chatOn(visitor);
  const box = chat.getByRole('textbox', { name: /^Your message to/ });
  // The longest word makes nothing wider.
  await box.fill('x'.repeat(400));
  // Runs inside the chat's frame, so both widths are those of the frame and not of the website.
  const isTooWide = () => document.documentElement.scrollWidth > window.innerWidth;
  expect(await chat.locator('body').evaluate(isTooWide)).toBe(false);
  await box.fill('Hello');
  await chat.getByRole('button', { name: 'Send', exact: true }).click();
  await chat.locator('input[type="file"]').setInputFiles(photo);
  await expect(chat.getByRole('img', { name: 'boiler.png' })).toBeVisible();
  await expectAccessible(visitor);

  await ben.goto('/app/inbox?who=all');
  await ben.getByRole('link', { name: /Hello/ }).first().click();
  await expect(ben.getByText('On your website now')).toBeVisible();
  const reply = ben.getByRole('textbox', { name: 'Your reply' });
  await reply.fill('Good morning, what can I do for you?');
  await reply.press('Enter');
  await expect(chat.getByText('Good morning, what can I do for you?')).toBeVisible();

  await chat.getByRole('button', { name: 'Close chat' }).click();
  await expect(visitor.locator('#halvovarno-lc iframe')).toBeHidden();
  // Somebody using the keyboard goes on from the bubble after closing, instead of losing their
  // place on the website.
  await expect(bubbleOn(visitor)).toBeFocused();
  await reply.fill('Is it about the boiler?');
  await reply.press('Enter');
  // The chat is closed when the second reply comes, so the bubble is what tells the visitor of it.
  await expect(bubbleOn(visitor)).toHaveClass(/has-unread/);

  // A full load of another page on the same website: nothing held in the memory of the last one is
  // left, and the whole conversation has to come back, the photo included.
  await visitor.goto(`${shop}/boilers`);
  await bubbleOn(visitor).click();
  for (const words of ['Hello', 'Good morning, what can I do for you?', 'Is it about the boiler?']) {
    await expect(chat.getByText(words, { exact: true })).toBeVisible();
  }
  await expect(chat.getByRole('img', { name: 'boiler.png' })).toBeVisible();

  website.close();
});

test('other websites and visitors from other countries get no bubble', async ({ browser, team }) => {
  const { api } = await team.join('Ann', 'owner');
  // The website needs a port before its address can be allowed, and the line exists only after
  // that. The function reads the line when a page is asked for, by which time it has been set.
  const website = await openWebsite(() => snippet);
  const shop = `http://shop.example:${website.port}`;
  const saved = await api.put('/api/v1/live-chat', { data: { enabled: true, origins: [shop] } });
  const { snippet } = (await saved.json()) as { snippet: string };
  // Shows first that the allowed website does get its bubble, so that the refusals below mean
  // something.
  await expect(bubbleOn(await visit(browser, shop))).toBeVisible();
  // Each visit has one thing wrong: the first comes from another host on the same port, the second
  // from the right website but with an address abroad.
  const visits = [[`http://other.example:${website.port}`], [shop, '203.0.113.7']] as const;
  for (const [address, from] of visits) {
    const other = await visit(browser, 'about:blank', from);
    const refused = asked(other);
    await other.goto(address);
    expect((await refused).status()).toBe(404);
    await expect(bubbleOn(other)).toHaveCount(0);
  }
  // Whoever cannot reach the server sees the usual bubble, and can try again.
  const cutOff = await visit(browser, 'about:blank');
  // Only the request for the design fails; the script itself loads and falls back on its usual
  // look.
  await cutOff.route('**/design', (route) => route.abort());
  await cutOff.goto(shop);
  await expect(cutOff.getByRole('button', { name: 'Chat with us' })).toBeVisible();
  website.close();
});

test('a visitor writes on while the words of their language come', async ({ browser, team }) => {
  const { api } = await team.join('Ann', 'owner');
  const saved = await api.put('/api/v1/live-chat', { data: { enabled: true } });
  const context = await browser.newContext({ locale: 'de' });
  const words = Promise.withResolvers<void>();
  // Holds the German words back, so the visitor meets the English box first and starts typing
  // there.
  await context.route('**/assets/de-*.js', async (route) => {
    await words.promise;
    await route.continue();
  });
  const visitor = await context.newPage();
  // Waits only until the page has begun to arrive, since a full load could wait for the script
  // that is held back.
  await visitor.goto(((await saved.json()) as { pageUrl: string }).pageUrl, { waitUntil: 'commit' });
  await visitor.getByPlaceholder('Write a message').click();
  await visitor.keyboard.type('Is any');
  words.resolve();
  const box = visitor.getByPlaceholder('Nachricht schreiben');
  await expect(box).toHaveValue('Is any');
  // Typed without another click: the text comes out whole only if the box has kept its focus and
  // its cursor while the language changed.
  await visitor.keyboard.type('body there?');
  await expect(box).toHaveValue('Is anybody there?');
  await context.close();
});

test('only the chat’s own window closes it', async ({ browser, team }) => {
  const { api } = await team.join('Ann', 'owner');
  const website = await openWebsite(() => lines);
  const shop = `http://shop.example:${website.port}`;
  const saved = await api.put('/api/v1/live-chat', { data: { enabled: true, origins: [shop] } });
  const { snippet, pageUrl } = (await saved.json()) as { snippet: string; pageUrl: string };
  // The same chat page stands on the website a second time, in a frame that the bubble did not
  // make. The server above reads these lines only when the page is asked for.
  const lines = `${snippet}<iframe name="other" src="${pageUrl}"></iframe>`;
  const visitor = await visit(browser, shop);
  await bubbleOn(visitor).click();
  const own = visitor.locator('#halvovarno-lc iframe');
  await expect(own).toBeVisible();
  // The very message that asks for closing. It is sent once from the other frame and once from the
  // website itself, whose parent is its own window, so only the sender tells these two from the
  // chat's own.
  const sayClose = () => window.parent.postMessage({ halvovarno: 'lc', action: 'close' }, '*');
  await visitor.frame('other')?.evaluate(sayClose);
  await visitor.evaluate(sayClose);
  // What was posted before has been heard by then.
  await chatOn(visitor)
    .getByRole('textbox', { name: /^Your message to/ })
    .press('Escape');
  await expect(own).toBeHidden();
  website.close();
});

test('a visitor goes on with their chat after the team has switched it off', async ({ browser, team }) => {
  const { api } = await team.join('Ann', 'owner');
  const saved = await api.put('/api/v1/live-chat', { data: { enabled: true } });
  const visitor = await visit(browser, ((await saved.json()) as { pageUrl: string }).pageUrl);
  const box = visitor.getByRole('textbox', { name: /^Your message to/ });
  await box.fill('Is anybody there?');
  await box.press('Enter');
  // Once nothing is being sent any more, the conversation exists on the server; switching the chat
  // off before that would test something else.
  await expect(visitor.getByText('Sending…')).toHaveCount(0);
  // Left unsent on purpose: the draft has to outlive the reload as well.
  await box.fill('It is about');
  await api.put('/api/v1/live-chat', { data: { enabled: false } });
  await visitor.reload();
  await expect(visitor.getByText('Is anybody there?')).toBeVisible();
  await expect(box).toHaveValue('It is about');
  await box.fill('It is about the boiler.');
  await box.press('Enter');
  await expect(visitor.getByText('Sending…')).toHaveCount(0);
  const { data } = (await (await api.get('/api/v1/tickets')).json()) as { data: { preview: string }[] };
  // The list must have exactly one entry, with the latest words as its preview. The message sent
  // after the switch has therefore joined the old conversation and not begun another.
  expect(data).toMatchObject([{ preview: 'It is about the boiler.' }]);
  // The same address in a fresh browser, without a conversation to go on with, finds the chat
  // closed.
  const late = await visit(browser, visitor.url());
  await expect(late.getByText('This chat is not open at the moment.')).toBeVisible();
});

const waysOn = [
  { enabled: true, title: 'words that were on their way when the visitor went to the next page arrive once' },
  { enabled: false, title: 'so they do when the team has switched the chat off meanwhile' },
];
// Makes one test for each entry; they differ only in whether the chat is still on when the visitor
// reaches the next page.
for (const { enabled, title } of waysOn) {
  test(title, async ({ browser, team }) => {
    const { api } = await team.join('Ann', 'owner');
    const website = await openWebsite(() => line);
    const shop = `http://shop.example:${website.port}`;
    const saved = await api.put('/api/v1/live-chat', { data: { enabled: true, origins: [shop] } });
    const { snippet: line } = (await saved.json()) as { snippet: string };
    const visitor = await visit(browser, shop);
    // It reaches the server, and its answer does not come back.
    await loseAnswers(visitor, '**/chats');
    await bubbleOn(visitor).click();
    const chat = chatOn(visitor);
    await chat.getByRole('textbox', { name: /^Your message to/ }).fill('Is anybody there?');
    await chat.getByRole('textbox', { name: /^Your message to/ }).press('Enter');
    // The server has the words, but the visitor's page cannot know that and means to send them
    // again.
    await expect(chat.getByText('Not sent yet. Trying again…')).toBeVisible();
    // The answers come through again before the next page loads, so that its new attempt can
    // succeed.
    await visitor.unroute('**/chats');
    await api.put('/api/v1/live-chat', { data: { enabled } });
    await visitor.goto(`${shop}/next`);
    await bubbleOn(visitor).click();
    // Sent twice, shown once: the repeated message has to be recognised as the one that is already
    // there.
    await expect(chat.getByText('Is anybody there?')).toHaveCount(1);
    await expect(chat.getByText(/Sending…|Not sent yet/)).toHaveCount(0);
    const { data } = (await (await api.get('/api/v1/tickets')).json()) as { data: unknown[] };
    // The first message also begins the conversation, so a repeat that was not recognised could
    // leave a second ticket.
    expect(data).toHaveLength(1);
    website.close();
  });
}
