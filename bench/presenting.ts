/**
 * Showing a file in a call. With the processor slowed four times, the first page of a PDF of 300 pages is there within 1 s, a
 * stroke shows at the others within 100 ms, and zooming shows no frame for longer than 50 ms. While pages are turned before
 * 50 people, the server keeps nobody waiting for more than 20 ms (99 of 100 times). With 400,000 messages the files to
 * present come within 50 ms (95 of 100 times). Whatever else the computer does slows it too, so the best of several runs
 * counts. Needs built pages.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { PDFDocument } from '@cantoo/pdf-lib';
import { chromium, type Page } from '@playwright/test';
import { closeDatabase, get, openDatabase, run, sql, write } from '#server/core/database.ts';
import { SESSION_COOKIE } from '#server/core/routes.ts';
import { settings } from '#server/core/settings.ts';
import { makeOrganization, makePerson, type TestPerson } from '#server/core/testing.ts';
import { addMessage } from '#server/domains/chat/public/add-message.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { readNewest } from '#server/domains/chat/search/reading.ts';
import { addFile } from '#server/domains/files/public/records.ts';
import { domains } from '#server/domains/index.ts';
import type { Call } from '#shared/records/calls.ts';
import { withDevices } from '../tests/support/calls/devices.ts';
import { startServer } from '../tests/support/server.ts';
import { monitoring, sinceLast } from '../tests/support/server-monitor.ts';

const RUNS = 5;
const CROWD = 50;
const TURNS = 20;
/**
 * A turn is followed by the next after this time at the earliest, so 20 turns take 10 seconds or
 * more.
 */
const TURN_MS = 500;
const MESSAGES = 400_000;
/** Every so many messages bring a file. */
const FILE_EACH = 40;
const READS = 100;
/**
 * The reads take these in turn by round % 5, so round 7 asks for 'valve 3'. Among the names made
 * below there is a 'valve 30.pdf' but no 'valve 3.pdf', because only numbers that divide by five
 * become valves.
 */
const WORDS = ['', 'plan', 'valve 3', 'zzz', '7'];

const data = mkdtempSync(join(tmpdir(), 'varno-bench-'));
// Points this process at the same directory that the server is started with and that the end of
// the run deletes.
settings.data = data;
openDatabase(join(data, 'varno.db'), domains);
const organizationId = makeOrganization();
const people = Array.from({ length: CROWD }, (_, number) => makePerson(organizationId, `Person ${number}`));
/**
 * The cast tells the compiler that two people exist, which holds as long as CROWD is at least 2.
 */
const [ann, ben] = people as [TestPerson, TestPerson];
const pair = makeConversation([ann, ben], { kind: 'direct' });
const channel = makeConversation(people, { name: 'everyone' });
const plan = await PDFDocument.create();
for (let page = 1; page <= 300; page += 1) {
  plan.addPage([595, 842]).drawText(`Page ${page}`, { x: 60, y: 700 });
}
const { id: planId } = await addFile([await plan.save()], {
  organizationId,
  name: 'plan.pdf',
  uploadedById: ann.membershipId,
});
// The same file goes to both conversations: the browsers present it in the direct one, and
// turnPages presents it in the channel before everybody.
write(() => addMessage(pair, { authorId: ann.membershipId, text: '', fileIds: [planId] }));
write(() => addMessage(channel, { authorId: ann.membershipId, text: '', fileIds: [planId] }));
// The database is closed here before a server starts on it, and opened again only once that server
// has stopped.
closeDatabase();

let server = await startServer(data, monitoring);
const browser = await chromium.launch(withDevices.launchOptions);

/**
 * Each person gets a browser context of their own, so the two sessions don't share cookies. The
 * cookie has to be there before the first visit, or the page would open without a session.
 */
async function open({ token }: TestPerson): Promise<Page> {
  const context = await browser.newContext({
    baseURL: server.address,
    viewport: { width: 1280, height: 800 },
  });
  await context.addCookies([{ name: SESSION_COOKIE, value: token, url: server.address }]);
  const page = await context.newPage();
  await page.goto(`/app/chat/${pair}`);
  return page;
}
/**
 * A rate of 4 leaves the page a quarter of the processor's speed. This goes through Chromium's own
 * protocol and holds for the one page.
 */
const slow = async (page: Page, rate: number) => {
  const devTools = await page.context().newCDPSession(page);
  await devTools.send('Emulation.setCPUThrottlingRate', { rate });
};
/**
 * Clicks from within the page, without moving the mouse or checking that the button can be
 * reached. A name given as a string matches part of a label in either case, so several buttons may
 * fit and the first is taken.
 */
const press = (page: Page, name: string | RegExp) =>
  page
    .getByRole('button', { name })
    .first()
    .evaluate((button) => (button as HTMLElement).click());

/** From choosing the file until its first page is drawn. */
async function firstPage(page: Page): Promise<number> {
  await press(page, 'Present a file');
  await page
    .getByRole('button', { name: /^plan\.pdf/ })
    .first()
    .waitFor();
  // Lets the work of opening the list settle, so that it isn't counted as drawing.
  await pause(1000);
  // The clock runs inside the page, which keeps the round trips between this process and the
  // browser out of the result.
  const time = await page.evaluate(
    () =>
      new Promise<number>((resolve) => {
        const start = performance.now();
        // Looks once a frame. The timeout resolves in a task after the callback that found the
        // canvas, so the browser has the chance to paint first. A canvas left from the round
        // before would end this at once, so presenting must have stopped by then.
        const look = () =>
          document.querySelector('[role="img"][aria-label^="Page "] canvas')
            ? setTimeout(() => resolve(performance.now() - start))
            : requestAnimationFrame(look);
        // If no button carries the name, nothing is clicked and the promise stays open until a
        // page canvas turns up some other way.
        const file = [...document.querySelectorAll('dialog button')].find(({ textContent }) =>
          textContent?.includes('plan.pdf'),
        );
        (file as HTMLElement | undefined)?.click();
        look();
      }),
  );
  return time;
}

/** From the pen's move on one page until the other page has drawn it. */
async function stroke(from: Page, to: Page): Promise<number> {
  // Not awaited yet: the observer has to be watching before the pen goes down, and the pause below
  // gives it time to get there.
  const seen = to.evaluate(
    () =>
      new Promise<number>((resolve) => {
        const marks = document
          .querySelector('[role="img"][aria-label^="Page "]')
          ?.parentElement?.querySelector('svg');
        new MutationObserver((_, watching) => {
          watching.disconnect();
          // Waits for the next frame and then for a task after it, so the drawing counts too.
          // Adding timeOrigin turns the page's own clock into time since 1970, which makes the
          // times of two pages comparable.
          requestAnimationFrame(() => setTimeout(() => resolve(performance.timeOrigin + performance.now())));
        }).observe(marks as Node, { childList: true, subtree: true, attributes: true });
      }),
  );
  await pause(200);
  const box = await from.getByRole('img', { name: /^Page / }).boundingBox();
  const { x = 0, y = 0 } = box ?? {};
  await from.mouse.move(x + 40, y + 40);
  // The clock starts when the pen goes down. Capturing at the window comes before the handlers of
  // the elements inside, so their work is counted.
  await from.evaluate(() => {
    const note = () => Object.assign(window, { drawnAt: performance.timeOrigin + performance.now() });
    addEventListener('pointerdown', note, { once: true, capture: true });
  });
  await from.mouse.down();
  await from.mouse.move(x + 80, y + 60, { steps: 3 });
  // The pen stays down until the other page has changed, so a stroke has to show there while it is
  // still being drawn.
  const at = await seen;
  await from.mouse.up();
  return at - (await from.evaluate(() => (window as unknown as { drawnAt: number }).drawnAt));
}

/** The longest time without a new picture while somebody zooms in and out. */
async function zoom(page: Page): Promise<number> {
  const box = await page.getByRole('img', { name: /^Page / }).boundingBox();
  const { x = 0, y = 0, width = 0 } = box ?? {};
  // Wheel events go to whatever is under the pointer, so it has to be above the page first.
  await page.mouse.move(x + width / 2, y + 100);
  await page.evaluate(() => {
    const frames: number[] = [];
    // Asks for itself again without end. In a later round the earlier chain still runs, but it
    // fills its own array, while window.frames points to the new one.
    const note = (at: number) => {
      frames.push(at);
      requestAnimationFrame(note);
    };
    requestAnimationFrame(note);
    Object.assign(window, { frames });
  });
  await page.keyboard.down('Control');
  // Twenty turns one way and twenty back add up to nothing, so the next round begins from about
  // the same size.
  for (let turn = 0; turn < 40; turn += 1) await page.mouse.wheel(0, turn < 20 ? -60 : 60);
  await page.keyboard.up('Control');
  const frames = await page.evaluate(() => (window as unknown as { frames: number[] }).frames);
  // Dropping the first time makes each place point to the frame before: 0, 16 and 50 give gaps of
  // 16 and 34, so the answer is 34. It takes at least two frames to have a gap.
  return Math.max(...frames.slice(1).map((at, place) => at - (frames[place] ?? at)));
}

const [hers, his] = [await open(ann), await open(ben)];
await press(hers, 'Start a call');
await press(his, 'Accept');
await pause(3000);
// Slowed only once the call stands, so that setting it up runs at full speed.
await Promise.all([hers, his].map((page) => slow(page, 4)));
const [pages, strokes, frames]: [number[], number[], number[]] = [[], [], []];
for (let round = 0; round < RUNS; round += 1) {
  pages.push(await firstPage(hers));
  // The stroke is looked for in the drawing beside his page, so that page must be there before
  // anybody draws.
  await his.getByRole('img', { name: /^Page / }).waitFor();
  await pause(1000);
  await press(hers, 'Draw on the page');
  strokes.push(await stroke(hers, his));
  await press(hers, 'Done');
  frames.push(await zoom(his));
  await press(hers, 'Stop presenting');
}
const best = (times: number[]) => Math.round(Math.min(...times));
console.log(`The first of 300 pages: ${best(pages)} ms (at most 1000)`);
console.log(`A stroke at the others: ${best(strokes)} ms (at most 100)`);
console.log(`The longest frame while zooming: ${best(frames)} ms (at most 50)`);
// Closed before the next part, so that the browser takes no processor time from the server
// measured there.
await browser.close();

/** Everyone reads the call again whenever it changes, as pages do. */
async function turnPages(): Promise<void> {
  // The event streams stay open until this aborts them all at once.
  const ending = new AbortController();
  const { signal } = ending;
  const ask = async <Answer>({ token }: TestPerson, path: string, body: object): Promise<Answer> => {
    const headers = { authorization: `Bearer ${token}`, 'x-ketto-request': '1' };
    const request = { method: 'POST', headers, body: JSON.stringify(body) };
    return (await (await fetch(`${server.address}/api/v1${path}`, request)).json()) as Answer;
  };
  const { id } = await ask<Call>(ann, '/calls', { conversationId: channel });
  await Promise.all(
    people.map(async (person) => {
      // Joining comes first, because its answer brings the key with which the call is read again.
      // The outer wait ends when all streams have answered, so nobody misses the first turn.
      const { deviceKey } = await ask<Call>(person, `/calls/${id}/join`, {});
      const headers = { authorization: `Bearer ${person.token}` };
      const events = await fetch(`${server.address}/api/v1/events`, { headers, signal });
      // The stream hands over the next piece only when this write has finished, so a person has at
      // most one read under way. Several changes in one piece lead to a single read.
      const readAgain = new WritableStream<string>({
        write: async (text) => {
          if (text.includes('"type":"call"')) await fetch(`${server.address}/api/c/${deviceKey}`);
        },
      });
      // Not awaited, since the stream runs until it is aborted. The abort rejects this promise,
      // and the empty catch keeps that from ending the process.
      events.body
        ?.pipeThrough(new TextDecoderStream())
        .pipeTo(readAgain)
        .catch(() => {});
    }),
  );
  const turn = (page: number) => ask(ann, `/calls/${id}/present`, { kind: 'file', fileId: planId, page });
  await turn(0);
  await pause(2000);
  // The result is dropped, so that the next call tells of the turns alone and not of fifty people
  // joining.
  await sinceLast();
  // Waits for both, so a slow answer delays the next turn and turns never overlap.
  for (let page = 1; page <= TURNS; page += 1) await Promise.all([turn(page), pause(TURN_MS)]);
  const { delay } = await sinceLast();
  ending.abort();
  console.log(
    `While pages are turned before ${CROWD} people, others wait ${delay.most.toFixed(1)} ms (99 of 100 times, at most 20), ${delay.longest.toFixed(0)} ms at the longest`,
  );
}
await turnPages();
await server.stop();

openDatabase(join(data, 'varno.db'), domains);
write(() => {
  // Counts from 1 to 400,000 / 40 = 10,000. Every fifth file is a PDF, which makes 2,000 of them
  // among 8,000 recordings.
  run(
    sql`with recursive numbers (number) as (select 1 union all select number + 1 from numbers where number < ${MESSAGES / FILE_EACH})
        insert into files (id, organizationId, name, size, createdAt)
        select 'f' || number, ${organizationId},
          iif(number % 5 = 0, 'valve ' || number || '.pdf', 'note ' || number || '.mp3'), 1000, '2026-01-01T08:00:00.000Z' from numbers`,
  );
  // Keeps to ids of the form just made, the longest of which, 'f10000', has six characters. A
  // longer id that happens to begin with f is left out.
  run(
    sql`insert into fileRecords (id, organizationId, uploadedById) select id, organizationId, ${ben.membershipId} from files where id like 'f%' and length(id) < 10`,
  );
  // Every third message goes to the pair and the rest to the channel. Their seq starts at 1001, to
  // stay clear of the messages that are there already.
  run(
    sql`with recursive numbers (number) as (select 1 union all select number + 1 from numbers where number < ${MESSAGES})
        insert into messages (id, organizationId, conversationId, seq, authorId, text, fileIds, at)
        select lower(hex(randomblob(16))), ${organizationId}, iif(number % 3 = 0, ${pair}, ${channel}), number + 1000, ${ben.membershipId},
          'The van is back', iif(number % ${FILE_EACH} = 0, '["f' || (number / ${FILE_EACH}) || '"]', '[]'), '2026-01-01T08:00:00.000Z' from numbers`,
  );
});
// The work is done in the condition: it is called until nothing is left to read. The rows above
// were inserted without addMessage, so this has to come before the search is timed.
while (readNewest() > 0);
const count = get<{ count: number }>(sql`select count(*) as count from messages`)?.count;
closeDatabase();
server = await startServer(data);
const answers: number[] = [];
for (let round = 0; round < READS; round += 1) {
  const query = new URLSearchParams({ presentable: '1', first: pair, q: WORDS[round % WORDS.length] ?? '' });
  const start = performance.now();
  const answer = await fetch(`${server.address}/api/v1/chat/files?${query}`, {
    headers: { authorization: `Bearer ${ann.token}` },
  });
  // The answer is read to its end before the clock stops.
  await answer.json();
  // The first answers of a server that has just started say little.
  if (round >= WORDS.length) answers.push(performance.now() - start);
}
/**
 * Of 100 reads the first five are dropped. With 95 left the place is floor(90.25) = 90, so four
 * answers were slower than the one shown.
 */
const most = answers.toSorted((one, other) => one - other)[Math.floor(answers.length * 0.95)] ?? 0;
console.log(`Files to present among ${count} messages: ${most.toFixed(1)} ms (95 of 100 times, at most 50)`);

await server.stop();
rmSync(data, { recursive: true, force: true });
process.exit();
