/**
 * People who follow a presentation. On a slow phone whose room shares a line of 1.6 Mbit/s they can type the code within 2 s,
 * and see a deck of 0.2 MB within 3 s of "Join". With the processor slowed four times another slide is there within 150 ms.
 * While 1,000 follow without a room, among 300 strokes and with a new one every two seconds, the server keeps nobody waiting
 * for more than 20 ms (99 of 100 times). Whatever else the computer does slows it too, so the best of several runs counts.
 * Needs built pages.
 */
import { randomBytes } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { Agent, get as request } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { PDFDocument } from '@cantoo/pdf-lib';
import { type Browser, chromium, type Page } from '@playwright/test';
import { closeDatabase, openDatabase, write } from '#server/core/database.ts';
import { SESSION_COOKIE } from '#server/core/routes.ts';
import { settings } from '#server/core/settings.ts';
import { makeOrganization, makePerson } from '#server/core/testing.ts';
import { addMessage } from '#server/domains/chat/public/add-message.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { addFile } from '#server/domains/files/public/records.ts';
import { domains } from '#server/domains/index.ts';
import type { Presentation, PresentationJoin } from '#shared/records/presentations.ts';
import type { SlideMark } from '#shared/rules/marks.ts';
import { withDevices } from '../tests/support/calls/devices.ts';
import { startServer } from '../tests/support/server.ts';
import { monitoring, sinceLast } from '../tests/support/server-monitor.ts';
import { makeSlides } from '../tests/support/slides.ts';
import { markWhen, openSlowPhone, timeFromJoining, whenMarked } from '../tests/support/slow-phone.ts';

/**
 * Sets up a channel with one deck in a fresh data directory, starts a server on it and puts three
 * loads on that server in turn: phones that join with the presenter's code, one slowed page that
 * follows slide by slide, and a crowd of bare HTTP requests. The presenter's page stays open
 * through the first two, which share its code. The browser is closed before the crowd comes, so
 * its work does not count there. Results are printed beside their limits; passing a limit does not
 * make the run fail.
 */
const RUNS = 5;
const SLIDES = 20;
const DECK_BYTES = 200_000;
const CROWD = 1000;
const ASK_EVERY_MS = 2000;
const CROWD_MS = 20_000;
const STROKES = 300;
const STROKE_POINTS = 130;

const data = mkdtempSync(join(tmpdir(), 'varno-bench-'));
settings.data = data;
openDatabase(join(data, 'varno.db'), domains);
const organizationId = makeOrganization();
const ann = makePerson(organizationId, 'Ann Marlow');
const channel = makeConversation([ann], { name: 'heating' });
const plain = await makeSlides(SLIDES);
const deck = await PDFDocument.load(plain);
// Random bytes hardly compress, so the saved deck stays near DECK_BYTES. The plain slides have to
// be smaller than that, as `randomBytes` throws on a negative size.
await deck.attach(randomBytes(DECK_BYTES - plain.length), 'photo.bin');
const { id: fileId } = await addFile([await deck.save()], {
  organizationId,
  name: 'Heat pumps.pdf',
  uploadedById: ann.membershipId,
});
write(() => addMessage(channel, { authorId: ann.membershipId, text: '', fileIds: [fileId] }));
closeDatabase();

const server = await startServer(data, monitoring);
const browser = await chromium.launch(withDevices.launchOptions);
/**
 * Matches the whole label, so slide 1 is not taken for slide 10.
 */
const drawnSlide = (n: number) => `[role="img"][aria-label="Slide ${n} of ${SLIDES}"] canvas`;

async function openPresenter(): Promise<{ page: Page; code: string }> {
  const context = await browser.newContext({ viewport: { width: 1280, height: 800 } });
  await context.addCookies([{ name: SESSION_COOKIE, value: ann.token, url: server.address }]);
  const page = await context.newPage();
  await page.goto(`${server.address}/app/chat/${channel}`);
  await page.getByRole('button', { name: /^Open Heat pumps/ }).click();
  await page.getByRole('button', { name: 'Present Heat pumps.pdf' }).click();
  const code = await page.getByText(/^[A-Z\d]{3}-[A-Z\d]{3}$/).innerText();
  return { page, code };
}

async function joinOnPhone(
  browser: Browser,
  code: string,
): Promise<{ page: Page; canType: number; sees: number }> {
  const page = await openSlowPhone(browser);
  // Both marks are set before `goto`, so that they are in place when the page's first elements
  // appear.
  await markWhen(page, 'can-type', 'input');
  await markWhen(page, 'sees-slide', '[role="img"][aria-label^="Slide "] canvas');
  await page.goto(`${server.address}/join`);
  const canType = await whenMarked(page, 'can-type');
  await page.getByLabel('Join code').fill(code);
  await page.getByRole('button', { name: 'Continue' }).click();
  await page.getByLabel('Your name').fill('Vera');
  // The name is already filled in here, so typing it is no part of the time from joining.
  return { page, canType, sees: await timeFromJoining(page, 'sees-slide') };
}

/** From the presenter's press until the follower's page has drawn the next slide. */
async function turn(presenter: Page, follower: Page, slide: number): Promise<number> {
  // Not awaited yet: the follower has to be looking before the press, or a quick slide would be
  // there before the first look.
  const seen = follower.evaluate(
    (selector) =>
      new Promise<number>((resolve) => {
        // Looks once a frame. When the canvas is found in a frame's callback, the timeout lets
        // that frame be painted before the time is read.
        const look = () =>
          document.querySelector(selector)
            ? setTimeout(() => resolve(performance.timeOrigin + performance.now()))
            : requestAnimationFrame(look);
        look();
      }),
    drawnSlide(slide),
  );
  // Click and clock run inside the page, so the way from this process to the browser is not
  // counted. Each page counts `performance.now()` from its own start; adding `timeOrigin` makes
  // the two times comparable.
  const pressed = await presenter.getByRole('button', { name: 'Next', exact: true }).evaluate((next) => {
    (next as HTMLElement).click();
    return performance.timeOrigin + performance.now();
  });
  return (await seen) - pressed;
}

/**
 * A stroke depends on its number alone, so `strokes(301)` is `strokes(300)` with `s300` added, as
 * when somebody goes on drawing. Values stay from 0 to 899: in stroke 0, position 25 gives 925 %
 * 900 = 25.
 */
const strokes = (count: number): SlideMark[] =>
  Array.from({ length: count }, (_, number) => ({
    id: `s${number}`,
    color: '#e0312b',
    width: 3,
    alpha: 1,
    pts: Array.from(
      { length: STROKE_POINTS * 2 },
      (_, at) => Math.round(((at * 37 + number) % 900) * 100) / 100,
    ),
  }));

/** Each asks as its page does. They come one after the other, as people do. */
async function crowd(): Promise<void> {
  const headers = {
    authorization: `Bearer ${ann.token}`,
    'x-ketto-request': '1',
    'content-type': 'application/json',
  };
  const ask = async <Answer>(method: string, path: string, body: object): Promise<Answer> => {
    const answer = await fetch(server.address + path, { method, headers, body: JSON.stringify(body) });
    // A 204 has no body, and `json()` would throw on it.
    return (answer.status === 204 ? undefined : await answer.json()) as Answer;
  };
  const { id, code } = await ask<Presentation>('POST', '/api/v1/presentations', { fileId, pages: SLIDES });
  const { stateUrl } = await ask<PresentationJoin>('POST', `/api/p/${code}/join`, { name: 'Vera' });
  // At most 200 connections are open at once and are used again; further requests queue for a free
  // one.
  const lines = new Agent({ keepAlive: true, maxSockets: 200 });
  const over = new AbortController();
  const follow = async (number: number) => {
    let known = '';
    // Starts are 2000 / 1000 = 2 ms apart, the last after 1,998 ms. That makes about 500 requests
    // a second instead of 1,000 at the same moment.
    await pause((ASK_EVERY_MS / CROWD) * number);
    while (!over.signal.aborted) {
      // The pause begins before the request, so an answer after 50 ms leaves 1,950 ms to wait. The
      // rhythm does not drift with the server's speed.
      const next = pause(ASK_EVERY_MS);
      known = await new Promise<string>((resolve) => {
        // The first request has no tag to send. Later ones name the state they know, so an
        // unchanged one needs no body.
        const headers = { 'accept-encoding': 'gzip', ...(known && { 'if-none-match': known }) };
        request(server.address + stateUrl, { agent: lines, headers }, (answer) => {
          // Without `resume` the body would stay unread and `end` would never come. It is thrown
          // away still compressed, which spares this process the unpacking.
          answer.resume().on('end', () => resolve(answer.headers.etag ?? known));
          // A connection that was idle for long may close just then: the page asks again.
        }).on('error', () => resolve(known));
      });
      await next;
    }
  };
  const draw = async () => {
    // The whole drawing is sent again with one more stroke, so the tag that followers hold goes
    // out of date about once a round.
    for (let count = STROKES; !over.signal.aborted; count += 1) {
      const next = pause(ASK_EVERY_MS);
      const state = { slide: 0, black: false, marks: { 0: strokes(count) } };
      await ask('PUT', `/api/v1/presentations/${id}/state`, state);
      await next;
    }
  };
  const all = [draw(), ...Array.from({ length: CROWD }, (_, number) => follow(number))];
  await pause(2 * ASK_EVERY_MS);
  // The result is dropped on purpose: this call ends the span of the first two rounds, in which
  // the crowd is still arriving, and the next one covers CROWD_MS.
  await sinceLast();
  await pause(CROWD_MS);
  const { delay } = await sinceLast();
  // Has to come before the wait below. The loops look at the signal between rounds, so they end
  // after their current pause.
  over.abort();
  await Promise.all(all);
  lines.destroy();
  console.log(
    `While ${CROWD} follow without a room, others wait ${delay.most.toFixed(1)} ms (99 of 100 times, at most 20), ${delay.longest.toFixed(0)} ms at the longest`,
  );
}

const presenter = await openPresenter();
const phones: { canType: number; sees: number }[] = [];
const turns: number[] = [];
for (let run = 0; run < RUNS; run += 1) {
  const phone = await joinOnPhone(browser, presenter.code);
  phones.push(phone);
  // Closed before the next run, so that no earlier phone goes on following and takes time from a
  // later one.
  await phone.page.context().close();
}
const context = await browser.newContext({ viewport: { width: 1280, height: 800 } });
const follower = await context.newPage();
await follower.goto(`${server.address}/p/${presenter.code.replace('-', '')}`);
await follower.getByLabel('Your name').fill('Vera');
await follower.getByRole('button', { name: 'Join' }).click();
await follower.locator(drawnSlide(1)).waitFor();
const devTools = await context.newCDPSession(follower);
// Slowed after the first slide stands, so loading is not affected. The rate holds for the
// follower's page, not for the presenter's.
await devTools.send('Emulation.setCPUThrottlingRate', { rate: 4 });
await pause(5000);
for (let slide = 2; slide <= SLIDES; slide += 1) {
  turns.push(await turn(presenter.page, follower, slide));
  await pause(500);
}
await browser.close();

/**
 * The two bests are taken separately and may come from different runs.
 */
const best = (part: 'canType' | 'sees') =>
  `${(Math.min(...phones.map((phone) => phone[part])) / 1000).toFixed(1)} s`;
console.log(`On a slow phone one can type the code after ${best('canType')} (at most 2)`);
console.log(`and sees the slides ${best('sees')} after "Join" (at most 3)`);
/**
 * Slides 2 to 20 make 19 turns, and index floor(19 / 2) = 9 is the tenth smallest.
 */
const median = turns.toSorted((a, b) => a - b)[Math.floor(turns.length / 2)] ?? 0;
console.log(`Another slide is there after ${median.toFixed(0)} ms (at most 150)`);
await crowd();

await server.stop();
rmSync(data, { recursive: true, force: true });
process.exit();
