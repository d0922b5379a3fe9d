/** What sound and picture have to do whatever carries them. */
import type { BrowserContext } from '@playwright/test';
import { build, type PreviewServer, preview } from 'vite';
import type { CallState } from '#web/foundation/call-state.ts';
import { directWith } from '../direct-with.ts';
import { type Colleague, expect, test } from '../test.ts';

/** `prepare`: what a context needs to reach the media. */
export function testMedia(prepare: (context: BrowserContext) => Promise<void> = async () => {}): void {
  // Set in `beforeAll` and used by `open`, so it serves all tests here that run in the same
  // worker.
  let pages: PreviewServer;

  // Workers that run at the same time have different indexes, so none overwrites the build of
  // another: worker 0 writes to `.cache/calls-0`, counted from the root of the site.
  test.beforeAll(async ({ server }, { parallelIndex }) => {
    const site = {
      root: 'tests/call-page',
      logLevel: 'error',
      build: { outDir: `../../.cache/calls-${parallelIndex}` },
    } as const;
    // Has to be finished first, because `preview` serves the folder that it fills.
    await build(site);
    // The page asks for `/api` at its own address, and the preview hands that on to the test's
    // server. Port 0 takes any free one, so the address is read from `resolvedUrls`.
    const proxy = { '/api': server.address };
    pages = await preview({ ...site, preview: { host: '127.0.0.1', port: 0, proxy } });
  });
  test.afterAll(() => pages.close());

  // `prepare` comes before the page is loaded, so that whatever it sets up in the context is there
  // for the first connection. The page is ready once its script has set `inCall`.
  const open = async ({ page }: Colleague) => {
    await prepare(page.context());
    await page.goto(pages.resolvedUrls?.local[0] ?? '');
    await page.waitForFunction(() => 'inCall' in window);
  };
  const stateOf = ({ page }: Colleague): Promise<CallState> =>
    page.evaluate(() => window.inCall.callStore.get());
  /** Everyone but oneself, by name. */
  const othersOf = async (person: Colleague) =>
    Object.fromEntries(
      (await stateOf(person)).people
        .filter(({ isLocal }) => !isLocal)
        .map(({ name, micOn, cameraOn, screenSid }) => [name, [micOn, cameraOn, screenSid !== null]]),
    );
  // Starts a call in the direct conversation of these people and has the others accept one after
  // another. It does not wait until their media have arrived, so the tests poll for that.
  const call = async (caller: Colleague, ...others: Colleague[]) => {
    const id = await directWith(caller, ...others);
    await caller.page.evaluate((id) => window.inCall.calls.start(id), id);
    for (const { page } of others) {
      await page.waitForFunction(() => window.inCall.callStore.get().phase === 'incoming');
      await page.evaluate(() => window.inCall.calls.accept());
    }
  };
  // Undefined as long as the page has no media.
  const soundOf = ({ page }: Colleague) => page.evaluate(() => window.inCall.media()?.soundStats());
  /** The colour in the middle of somebody's picture, once there is one. */
  const sees = ({ page }: Colleague, name: string, what: 'attachVideo' | 'attachScreen') =>
    page.evaluate(
      async ([name, what]) => {
        const { callStore, calls } = window.inCall;
        const person = callStore.get().people.find((one) => one.name === name);
        const video = document.createElement('video');
        video.muted = true;
        video.style.inlineSize = '320px';
        document.body.append(video);
        const detach = calls[what](person?.identity ?? '', video);
        // Waits for a frame that is really drawn. If none ever comes, the test runs into its time
        // limit here.
        await new Promise((resolve) => video.requestVideoFrameCallback(resolve));
        // Taken before detaching. The result is two booleans, whether the picture has a width and
        // a height, so `[true, true]` means that it arrived.
        const size = [video.videoWidth > 0, video.videoHeight > 0];
        detach();
        video.remove();
        return size;
      },
      [name, what] as const,
    );

  test('people hear and see each other, mute themselves, and share a screen', async ({ team }) => {
    const [ann, ben, cat] = [await team.join('Ann'), await team.join('Ben'), await team.join('Cat')];
    await Promise.all([ann, ben, cat].map(open));
    await call(ann, ben, cat);
    // The three values are microphone, camera and screen: everybody starts with the microphone on
    // and the other two off.
    await expect.poll(() => othersOf(ann)).toEqual({ Ben: [true, false, false], Cat: [true, false, false] });
    await expect.poll(() => othersOf(cat)).toEqual({ Ann: [true, false, false], Ben: [true, false, false] });
    // Without media the empty object takes the place of the missing numbers. It does not match, so
    // the polling goes on.
    await expect
      .poll(async () => (await soundOf(ben)) ?? {})
      .toMatchObject({ others: 2, received: expect.any(Number), sent: expect.any(Number) });

    await ben.page.evaluate(async () => {
      await window.inCall.calls.setMic(false);
      await window.inCall.calls.setCamera(true);
    });
    // Matches a part only, since Cat is in the list as well.
    await expect.poll(() => othersOf(ann)).toMatchObject({ Ben: [false, true, false] });
    expect(await sees(ann, 'Ben', 'attachVideo')).toEqual([true, true]);

    await cat.page.evaluate(async () => {
      const { calls } = window.inCall;
      // Pressed again before the camera is there, it stays off.
      await Promise.all([calls.setCamera(true), calls.setCamera(false)]);
      await calls.shareScreen(true);
    });
    // The `false` in the middle shows that the second press won over the first, and the last
    // `true` that the screen is shared.
    await expect.poll(() => othersOf(ben)).toMatchObject({ Cat: [true, false, true] });
    expect(await sees(ben, 'Cat', 'attachScreen')).toEqual([true, true]);
    await expect.poll(async () => (await stateOf(ben)).call?.presenting?.kind).toBe('screen');
    await cat.page.evaluate(() => window.inCall.calls.shareScreen(false));
    await expect.poll(() => othersOf(ben)).toMatchObject({ Cat: [true, false, false] });

    await ann.page.evaluate(() => window.inCall.calls.leave());
    // The call goes on for the other two, although the one who started it has left.
    await expect.poll(() => othersOf(ben)).toEqual({ Cat: [true, false, false] });
    expect((await stateOf(ann)).phase).toBe('idle');
  });

  test('what one draws reaches everybody, or one alone', async ({ team }) => {
    const [ann, ben, cat] = [await team.join('Ann'), await team.join('Ben'), await team.join('Cat')];
    await Promise.all([ann, ben, cat].map(open));
    await call(ann, ben, cat);
    // Both have to be in the call before anything is sent to them.
    await expect.poll(async () => Object.keys(await othersOf(ann)).length).toBe(2);
    const heard = ({ page }: Colleague) => page.evaluate(() => window.inCall.heard);
    // Without `to` it goes to everybody.
    const send = (text: string, to?: string[]) =>
      ann.page.evaluate(
        ([text, to]) =>
          window.inCall.media()?.sendData(new TextEncoder().encode(text), { reliable: true, to }),
        [text, to] as const,
      );
    // A connection may stand before its channel for data does.
    await expect
      .poll(async () => {
        // Sent again on every attempt, so the same text may arrive several times. That is why only
        // the last entry of `heard` is compared.
        await send('all');
        return [(await heard(ben)).at(-1), (await heard(cat)).at(-1)];
      })
      .toEqual(['Ann: all', 'Ann: all']);
    await send('Ben only', [ben.membershipId]);
    await expect.poll(async () => (await heard(ben)).at(-1)).toBe('Ann: Ben only');
    // Looked at only after Ben has got his message. Had it gone to Cat as well, it would probably
    // be the last entry here.
    expect((await heard(cat)).at(-1)).toBe('Ann: all');
  });

  test('whoever comes late gets every mark on what is presented', async ({ team }) => {
    const [ann, ben, cat] = [await team.join('Ann'), await team.join('Ben'), await team.join('Cat')];
    await Promise.all([ann, ben, cat].map(open));
    // Cat has the page open but is left out, so that she can come in after the marks have been
    // made.
    await call(ann, ben);
    // The first bytes of a PDF are enough here, as the test looks at the marks and not at the
    // slides.
    const plan = await ann.api.post('/api/v1/files', {
      data: Buffer.from('%PDF-1.7'),
      headers: { 'x-file-name': 'plan.pdf' },
    });
    const { id: fileId } = (await plan.json()) as { id: string };
    await ann.page.evaluate(async (fileId) => {
      const { calls } = window.inCall;
      // Presenting comes first and is awaited, because the marks belong to what is presented.
      await calls.presentFile(fileId, new AbortController().signal);
      for (const id of ['one', 'two']) {
        const mark = { id, color: '#e0312b', width: 2, alpha: 1, pts: [1, 2, 3, 4] };
        calls.mark({ t: 'mark', slide: 1, mark });
      }
    }, fileId);
    // Marks are kept by slide, and the ones above are on slide 1. Undefined until that slide has
    // some.
    const marksOf = ({ page }: Colleague) =>
      page.evaluate(() => window.inCall.callMarks.get().pages[1]?.map(({ id }) => id));
    await expect.poll(() => marksOf(ben)).toEqual(['one', 'two']);

    const { call: running } = await stateOf(ann);
    // Adds her to the running call, whose id comes from Ann's state. For Cat it then rings like
    // any other call.
    await ann.api.post(`/api/v1/calls/${running?.id}/people`, {
      data: { membershipIds: [cat.membershipId] },
    });
    await cat.page.waitForFunction(() => window.inCall.callStore.get().phase === 'incoming');
    await cat.page.evaluate(() => window.inCall.calls.accept());
    // Both marks were made before she came, so they must have been handed to her afterwards, and
    // in the same order.
    await expect.poll(() => marksOf(cat)).toEqual(['one', 'two']);
  });

  test('a call goes on where the person takes it up again', async ({ team, browser }) => {
    const [ann, ben] = [await team.join('Ann'), await team.join('Ben')];
    await Promise.all([open(ann), open(ben)]);
    await call(ann, ben);
    const { call: running } = await stateOf(ben);
    // A second context with the same stored state is the same person signed in on another device.
    const context = await browser.newContext({ storageState: await ben.page.context().storageState() });
    // Everything of Ben's but the page, so that the helpers above work with it.
    const second = { ...ben, page: await context.newPage() };
    await open(second);
    // The id of the running call is given, as the second page takes up a call that Ben is already
    // in.
    await second.page.evaluate((id) => window.inCall.calls.accept(id), running?.id);
    // The first page has to notice by itself that the call has gone elsewhere.
    await expect.poll(async () => (await stateOf(ben)).endedReason).toBe('moved');
    // Ann still sees one Ben, with the microphone on.
    await expect.poll(() => othersOf(ann)).toEqual({ Ben: [true, false, false] });
    await expect.poll(async () => (await soundOf(second))?.received).toBeGreaterThan(0);
    // Made in this test, so it is closed here.
    await context.close();
  });
}
