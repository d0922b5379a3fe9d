/** People who follow a presentation: as guests, as members, with and without its room. */
import type { APIRequestContext, Page } from '@playwright/test';
import { build, type PreviewServer, preview } from 'vite';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import type { FileInfo } from '#shared/records/files.ts';
import type { Presentation, PresentationJoin } from '#shared/records/presentations.ts';
import { formatJoinCode, type PresentationMessage } from '#shared/vocabulary/presentation-model.ts';
import { expectAccessible } from './support/accessible.ts';
import { withDevices } from './support/calls/devices.ts';
import { directWith } from './support/direct-with.ts';
import { ownServer } from './support/own-server.ts';
import { makeSlides } from './support/slides.ts';
import { type Colleague, expect, test } from './support/test.ts';

test.use(withDevices);

let pages: PreviewServer;
// Vite builds the presenter's page into a folder per parallel worker, so that workers do not
// overwrite each other. Port 0 takes a free port, and the proxy lets the page call /api under its
// own address.
test.beforeAll(async ({ server }, { parallelIndex }) => {
  const site = {
    root: 'tests/present-page',
    logLevel: 'error',
    build: { outDir: `../../.cache/presenter-${parallelIndex}` },
  } as const;
  await build(site);
  const proxy = { '/api': server.address };
  pages = await preview({ ...site, preview: { host: '127.0.0.1', port: 0, proxy } });
});
test.afterAll(() => pages.close());

/**
 * Four slides are assumed throughout: present() announces four pages, and slide() looks for names
 * such as 'Slide 2 of 4'.
 */
async function upload(api: APIRequestContext, name: string): Promise<FileInfo> {
  const file = { data: await makeSlides(4), headers: { 'x-file-name': name } };
  return (await (await api.post('/api/v1/files', file)).json()) as FileInfo;
}

/** Begins without the presenter's screen, in the room and on the server. */
async function present({ api, page }: Colleague, name = 'Heat pumps.pdf') {
  const file = await upload(api, name);
  const started = await api.post('/api/v1/presentations', { data: { fileId: file.id, pages: 4 } });
  const { id, live, code, link = '' } = (await started.json()) as Presentation;
  await page.goto(pages.resolvedUrls?.local[0] ?? '');
  // The function runs in the browser and sees none of the variables here, so live is handed over
  // as an argument. Without a room the step is skipped.
  await page.evaluate((live) => live && window.presenter.enter(live), live);
  const path = `/api/v1/presentations/${id}`;
  return {
    code,
    link,
    path,
    // The message goes to the room first. The state that comes out of it is then stored on the
    // server, for those who have no room or load the page again.
    tell: async (message: PresentationMessage) => {
      const state = await page.evaluate((message) => window.presenter.tell(message), message);
      await api.put(`${path}/state`, { data: state });
    },
  };
}

/**
 * Exact names matter: 'Join' would otherwise also match 'Join presentation', and 'Chat' would
 * match 'Chat, 1 new'.
 */
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });
/**
 * People count from one and messages from zero, so a message with slide 1 is followed by 'Slide 2
 * of 4'.
 */
const slide = (page: Page, n: number) => page.getByRole('img', { name: `Slide ${n} of 4` });

test('a guest comes with a code, and sees, speaks, writes and takes the slides along', async ({
  team,
  browser,
  baseURL,
}) => {
  const ann = await team.join('Ann');
  const talk = await present(ann);
  // A new context has none of Ann's cookies, so this page comes as a stranger.
  const context = await browser.newContext({ baseURL });
  const page = await context.newPage();

  await page.goto('/join');
  const code = page.getByLabel('Join code');
  await code.fill('ABC-0EF');
  await button(page, 'Continue').click();
  await expect(page.getByText('That code is not right.')).toBeVisible();
  await expectAccessible(page);
  // A whole link, as it is pasted.
  await code.fill(`  ${talk.link} `);
  await button(page, 'Continue').click();
  await expect(page.getByText('Heat pumps, presented by Ann')).toBeVisible();
  await page.goBack();
  await code.fill(formatJoinCode(talk.code).toLowerCase().replace('-', ' '));
  await button(page, 'Continue').click();

  const name = page.getByLabel('Your name');
  await name.fill('Zoe');
  // One attempt is cut off. The name must survive it, so that a second click is enough to join.
  await page.route('**/join', (route) => route.abort(), { times: 1 });
  await button(page, 'Join').click();
  await expect(page.getByText('Could not join. Check your connection and try again.')).toBeVisible();
  await expect(name).toHaveValue('Zoe');
  await expectAccessible(page);
  await button(page, 'Join').click();
  await expect(slide(page, 1)).toBeVisible();

  const viewers = () => ann.page.evaluate(() => window.presenter.viewers());
  await button(page, 'Raise hand').click();
  // Patterns in a list are matched one for one, so this also says that exactly one viewer is
  // there.
  await expect.poll(viewers).toMatchObject([{ name: 'Zoe', hand: true, canSpeak: false }]);
  await talk.tell({ t: 'slide', slide: 1 });
  await expect(slide(page, 2)).toBeVisible();

  const letSpeak = (on: boolean) => ann.api.post(`${talk.path}/open-mic`, { data: { on } });
  await letSpeak(true);
  await button(page, 'Turn on my microphone').click();
  await expect.poll(viewers).toMatchObject([{ micOn: true }]);
  // Taking the right to speak back has to close a microphone that is already on and lower the
  // hand.
  await letSpeak(false);
  await expect(page.getByText('The presenter has turned your microphone off.')).toBeVisible();
  await expect.poll(viewers).toMatchObject([{ hand: false, micOn: false }]);

  await ann.page.evaluate(() => window.presenter.say('Does everybody see the valve?'));
  await button(page, 'Chat, 1 new').click();
  const chat = page.getByRole('region', { name: 'Meeting chat' });
  await expect(chat).toContainText('Does everybody see the valve?');
  // The doubled and trailing spaces are there to be dropped: both sides get 'Yes, we do'.
  await chat.getByLabel('Say something').fill('Yes,  we do ');
  await page.keyboard.press('Enter');
  await expect(chat).toContainText('YouYes, we do');
  await expect.poll(() => ann.page.evaluate(() => window.presenter.heard)).toEqual(['Zoe: Yes, we do']);
  await expectAccessible(page);
  await button(page, 'Close chat').click();
  await expect(button(page, 'Chat')).toBeFocused();

  const mark = { id: 'a', color: '#e0312b', width: 6, alpha: 1, pts: [100, 100, 300, 200, 500, 120] };
  await talk.tell({ t: 'mark', slide: 1, mark });
  // The presenter permits copies with this message, so it goes out before the download button is
  // pressed.
  await talk.tell({ t: 'copy', allowed: true });
  const saving = page.waitForEvent('download');
  await button(page, 'Download the marked-up slides').click();
  expect((await saving).suggestedFilename()).toBe('Heat pumps (marked up).pdf');

  // As when the phone has dropped the page.
  await page.reload();
  // The guest is back on slide 2 without giving a name or code again.
  await expect(slide(page, 2)).toBeVisible();
  await expect(button(page, 'Raise hand')).toBeVisible();
  await ann.api.delete(talk.path);
  await expect(page.getByRole('heading', { name: 'This presentation has ended.' })).toBeVisible();
  await expectAccessible(page);
  await context.close();
});

test('a member who follows in a second window keeps the slides in the first, and finds the way back', async ({
  team,
}) => {
  const [ann, ben] = [await team.join('Ann'), await team.join('Ben')];
  const channel = makeConversation([ann, ben], { name: 'heating' });
  const talk = await present(ann);
  await ann.api.post(`${talk.path}/invite`, { data: { conversationIds: [channel], membershipIds: [] } });
  const second = await ben.page.context().newPage();
  // One window after the other: the first must have joined before the second does, because the
  // later one takes over the sound.
  for (const page of [ben.page, second]) {
    await page.goto(`/app/chat/${channel}`);
    await button(page, 'Join presentation').click();
    await expect(button(page, 'Raise hand')).toBeVisible();
  }
  await expect(ben.page.getByText('Sound has stopped. The slides still follow.')).toBeVisible();
  await expect(button(ben.page, 'Raise hand')).toHaveCount(0);
  await talk.tell({ t: 'slide', slide: 2 });
  // The slides still reach both windows, though the first has lost its sound. The limit of three
  // seconds applies to each window in turn.
  for (const page of [second, ben.page]) await expect(slide(page, 3)).toBeVisible({ timeout: 3000 });

  await button(second, 'Back to chat').click();
  await expect(second).toHaveURL(`/app/chat/${channel}`);
  // A page that was loaded anew has no app around it.
  await ben.page.reload();
  await expect(slide(ben.page, 3)).toBeVisible();
  await ann.api.delete(talk.path);
  // After the reload the way back is a link, where it was a button in the second window, hence the
  // other locator.
  await ben.page.getByRole('link', { name: 'Back to chat' }).click();
  await expect(ben.page.getByText('Ann is hosting a meeting').first()).toBeVisible();
});

test('somebody in a call follows beside it, and can hang up and go back', async ({ team }) => {
  // A call and a presentation at once.
  test.slow();
  const [ann, ben, cat] = [await team.join('Ann'), await team.join('Ben'), await team.join('Cat')];
  const channel = makeConversation([ann, ben], { name: 'heating' });
  const talk = await present(ann);
  await ann.api.post(`${talk.path}/invite`, { data: { conversationIds: [channel], membershipIds: [] } });
  // Cat's app must be open before the call, or there would be no page to show Accept.
  await cat.page.goto('/app');
  await ben.page.goto(`/app/chat/${await directWith(ben, cat)}`);
  await button(ben.page, 'Start a call').click();
  await button(cat.page, 'Accept').click();
  // The call is made small so that the list of conversations can be reached while it goes on.
  await button(ben.page, 'Minimize').click();
  await ben.page
    .getByRole('link', { name: /heating/ })
    .first()
    .click();
  await button(ben.page, 'Join presentation').click();
  await expect(slide(ben.page, 1)).toBeVisible();
  await expect(ben.page).toHaveURL(`/app/chat/${channel}`);
  await expectAccessible(ben.page);
  await talk.tell({ t: 'slide', slide: 1 });
  await expect(slide(ben.page, 2)).toBeVisible();
  // Leaving the call ends it for Cat too, but the presentation stays open until Ben goes back by
  // its own button.
  await button(ben.page, 'Leave call').click();
  await expect(button(cat.page, 'Leave call')).toBeHidden();
  await button(ben.page, 'Back to chat').click();
  await expect(slide(ben.page, 2)).toBeHidden();
  await expect(ben.page.getByText('Ann is hosting a meeting').first()).toBeVisible();
});

test('while the server is stopped the room goes on, and everybody else follows once it is back', async ({
  team,
  server,
  browser,
}) => {
  const ann = await team.join('Ann');
  const talk = makeConversation([ann], { name: 'heating' });
  const file = await upload(ann.api, 'Heat pumps.pdf');
  const message = { text: '', fileIds: [file.id], clientKey: crypto.randomUUID() };
  await ann.api.post(`/api/v1/chat/conversations/${talk}/messages`, { data: message });
  // This test stops its server, so it gets one of its own and leaves the shared one to the others.
  const own = await ownServer(server, browser, [ann]);
  const [presenter] = own.pages;
  await presenter.goto(`/app/chat/${talk}`);
  await presenter.getByRole('button', { name: /^Open Heat pumps/ }).click();
  await button(presenter, 'Present Heat pumps.pdf').click();
  const code = await presenter.getByText(/^[A-Z\d]{3}-[A-Z\d]{3}$/).innerText();

  // Fetches the real answer to the join and, for somebody without the room, passes it on without
  // live. The route is set before the page opens, so the join cannot slip past it.
  const come = async (name: string, hasRoom: boolean) => {
    const page = await presenter.context().newPage();
    await page.route('**/join', async (route) => {
      const response = await route.fetch();
      const { live, ...join } = (await response.json()) as PresentationJoin;
      await route.fulfill({ response, json: hasRoom ? { ...join, live } : join });
    });
    await page.goto(`/p/${code.replace('-', '')}`);
    await page.getByLabel('Your name').fill(name);
    await button(page, 'Join').click();
    await expect(slide(page, 1)).toBeVisible();
    return page;
  };
  const [zoe, max] = [await come('Zoe', true), await come('Max', false)];
  await expect(max.getByText("Sound isn't available for this presentation.")).toBeVisible();
  // Two people have come, but one of them has no room, so the count is 1.
  await expect(presenter.getByText('1 listening')).toBeVisible();

  await own.kill();
  // The server is down at this point. Zoe gets the slide through the room; Max has no room and has
  // to wait until the server is back and knows the new state.
  await button(presenter, 'Next').click();
  await expect(slide(zoe, 2)).toBeVisible();
  await own.start();
  await expect(slide(max, 2)).toBeVisible();
  await expect(button(zoe, 'Raise hand')).toBeVisible();
  await own.end();
});

test('second screens show what the presenter does', async ({ team }) => {
  const { page, api } = await team.join('Ann');
  const file = await upload(api, 'Heat pumps.pdf');
  const slides = `/api/v1/presentations/file/${file.id}`;
  // A broadcast channel reaches pages of the same origin in the same browser context. That is why
  // this page opens /join first, and why the name ends in talk like the address of the window.
  const tell = (message: PresentationMessage) =>
    page.evaluate((message) => {
      // oxlint-disable-next-line unicorn/require-post-message-target-origin -- a channel has none
      new BroadcastChannel('halvo-varno-present:talk').postMessage(message);
    }, message);
  await page.goto('/join');

  const tv = await page.context().newPage();
  // Larger than the window.
  await tv.addInitScript(() => Object.defineProperty(screen, 'width', { value: 1920 }));
  await tv.goto(`/present-window/talk?file=${file.id}&fs=1&drag=1`);
  // The button has the focus from the start, so Enter is enough. A browser grants full screen on a
  // user's action, which a script alone could not stand in for.
  await expect(
    button(tv, 'Drag this window onto the TV Then click anywhere here to go full screen.'),
  ).toBeFocused();
  await expectAccessible(tv);
  await tv.keyboard.press('Enter');
  await expect(tv.getByText('Drag this window onto the TV')).toHaveCount(0);
  await expect.poll(() => tv.evaluate(() => document.fullscreenElement?.tagName)).toBe('HTML');
  await tell({ t: 'slide', slide: 3 });
  await expect(slide(tv, 4)).toBeVisible();
  await tell({ t: 'ended' });
  await expect(tv.getByText('This presentation has ended.')).toBeVisible();

  // The phone app puts this page onto its second screen, and talks to it so.
  const display = await page.context().newPage();
  // The script runs before those of the page, so the host object is there when the page looks for
  // it. Its ready() sets isReady.
  await display.addInitScript(() => {
    Object.assign(window, { VarnoDisplayHost: { ready: () => Object.assign(window, { isReady: true }) } });
  });
  await display.goto('/present-display');
  // Events sent before the page listens would be lost, so the test waits for its call of ready().
  await display.waitForFunction(() => 'isReady' in window);
  await expect(display.getByRole('heading', { name: 'Ready to present' })).toBeVisible();
  await expectAccessible(display);
  const happen = (detail: object) =>
    display.evaluate((detail) => window.dispatchEvent(new CustomEvent('varno:display', { detail })), detail);
  // The file has to be shown before messages about its slides make sense; hide then returns the
  // page to its waiting state.
  await happen({ kind: 'show', key: 'talk', fileUrl: slides });
  await happen({ kind: 'message', message: { t: 'slide', slide: 1 } });
  await expect(slide(display, 2)).toBeVisible();
  await happen({ kind: 'hide' });
  await expect(display.getByRole('heading', { name: 'Ready to present' })).toBeVisible();
});
