/**
 * What a call from page to page costs. Whoever presses "Accept" hears the other within a second. With six cameras on, each
 * page takes less than 0.6 of a processor. While 50 people join within ten seconds, the server keeps nobody waiting for more
 * than 20 ms (99 of 100 times). Whatever else the computer does slows it too, so the best of several runs counts. Needs
 * built pages.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { chromium, type Page } from '@playwright/test';
import { closeDatabase, openDatabase } from '#server/core/database.ts';
import { SESSION_COOKIE } from '#server/core/routes.ts';
import { makeOrganization, makePerson, type TestPerson } from '#server/core/testing.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { domains } from '#server/domains/index.ts';
import type { Call } from '#shared/records/calls.ts';
import { withDevices } from '../tests/support/calls/devices.ts';
import { startServer } from '../tests/support/server.ts';
import { monitoring, sinceLast } from '../tests/support/server-monitor.ts';

/**
 * Counts for the sound alone: untilSound() runs five times and its lowest time is told, while
 * cameras() and crowd() each run once.
 */
const RUNS = 5;
/**
 * Size of the group and divisor in cameras() alike. The members are cut from the front of
 * `people`, so it must not exceed CROWD.
 */
const CAMERAS = 6;
const WATCHED_MS = 10_000;
const CROWD = 50;
const CROWD_MS = 10_000;

const data = mkdtempSync(join(tmpdir(), 'varno-bench-'));
const server = await startServer(data, monitoring);
// This process fills the same directory that the server was started on. All test data has to be
// made before closeDatabase() below; from there on everything goes through the server.
openDatabase(join(data, 'varno.db'), domains);
const organizationId = makeOrganization();
const people = Array.from({ length: CROWD }, (_, number) => makePerson(organizationId, `Person ${number}`));
const [ann, ben] = people as [TestPerson, TestPerson];
const pair = makeConversation([ann, ben], { kind: 'direct' });
const team = makeConversation(people.slice(0, CAMERAS), { kind: 'group' });
const channel = makeConversation(people, { name: 'everyone' });
closeDatabase();

const browser = await chromium.launch(withDevices.launchOptions);
/**
 * Process times belong to the whole browser, not to a page, so the session is opened on the
 * browser itself.
 */
const devTools = await browser.newBrowserCDPSession();

/**
 * Each person gets a context, and so cookies, of their own. The cookie has to be set before the
 * first visit, which already needs it. Callers close the context, not just the page.
 */
async function open({ token }: TestPerson, conversationId: string): Promise<Page> {
  const viewport = { width: 1280, height: 800 };
  const context = await browser.newContext({ baseURL: server.address, viewport });
  await context.addCookies([{ name: SESSION_COOKIE, value: token, url: server.address }]);
  const page = await context.newPage();
  // The page's connections, of which only it knows whether sound comes.
  await page.addInitScript(() => {
    const connections: RTCPeerConnection[] = [];
    // Put on `window` because untilSound() reads the list later from another evaluate(), which
    // shares no variables with this script.
    Object.assign(window, { connections });
    // Runs before the page's own scripts, so connections they make are caught here. `extends` is
    // evaluated before the assignment and therefore still means the browser's own class.
    window.RTCPeerConnection = class extends RTCPeerConnection {
      constructor(options?: RTCConfiguration) {
        super(options);
        connections.push(this);
      }
    };
  });
  await page.goto(`/app/chat/${conversationId}`);
  return page;
}
/** Without waiting for the page to come to rest, which a busy one takes long for. */
const press = (page: Page, name: string) =>
  page.getByRole('button', { name, exact: true }).evaluate((button) => (button as HTMLElement).click());

/** From "Accept" until the first sound has come, in ms. */
async function untilSound(): Promise<number> {
  const [caller, called] = [await open(ann, pair), await open(ben, pair)];
  await press(caller, 'Start a call');
  await called.getByRole('button', { name: 'Accept' }).waitFor();
  // The ringing has just been drawn; the pause keeps what is left of that work out of the measured
  // time.
  await pause(1000);
  // Click, clock and check all run inside the called page, so no round trip between this process
  // and the browser is counted.
  const time = await called.evaluate(async () => {
    const { connections } = window as unknown as { connections: RTCPeerConnection[] };
    const start = performance.now();
    const buttons = [...document.querySelectorAll('button')];
    buttons.find(({ textContent }) => textContent === 'Accept')?.click();
    for (;;) {
      for (const connection of connections) {
        for (const row of (await connection.getStats()).values()) {
          // The rows of a report differ by type, and many have no packetsReceived, hence the
          // default of 0.
          const { type, kind, packetsReceived = 0 } = row as Record<string, never>;
          if (type === 'inbound-rtp' && kind === 'audio' && packetsReceived > 0)
            return performance.now() - start;
        }
      }
      // The check repeats about every 10 ms, so a result can be late by that much and the time
      // getStats() takes.
      await new Promise((resolve) => setTimeout(resolve, 10));
    }
  });
  await press(called, 'Leave call');
  // The next run presses this very button in the same conversation, so the call has to be over for
  // the caller, too.
  await caller.getByRole('button', { name: 'Start a call' }).waitFor();
  await Promise.all([caller, called].map((page) => page.context().close()));
  return time;
}

/** Of all the browser's processes, in ms. */
async function processorTime(): Promise<number> {
  // cpuTime is in seconds and adds up from the start of each process, so only the difference of
  // two readings means something.
  const { processInfo } = await devTools.send('SystemInfo.getProcessInfo');
  return processInfo.reduce((sum, { cpuTime }) => sum + cpuTime * 1000, 0);
}

/** Processors that each page takes while everybody sees everybody. */
async function cameras(): Promise<number> {
  const pages: Page[] = [];
  for (const person of people.slice(0, CAMERAS)) pages.push(await open(person, team));
  const [first, ...others] = pages as [Page, ...Page[]];
  await press(first, 'Start a call');
  for (const page of others) await press(page, 'Accept');
  for (const page of pages) await press(page, 'Turn camera on');
  // The first wait lets the connections and cameras settle; only the second one, after the first
  // reading, is measured.
  await pause(WATCHED_MS);
  const [time, start] = [await processorTime(), performance.now()];
  await pause(WATCHED_MS);
  // Both times the clock is read right after the processor time, so the two spans match. 36,000 ms
  // of processor time within 10,000 ms make 3.6 processors, or 0.6 for each of six pages.
  const share = ((await processorTime()) - time) / (performance.now() - start) / CAMERAS;
  await Promise.all(pages.map((page) => page.context().close()));
  return share;
}

/** Everyone reads the call again whenever somebody comes, as pages do. */
async function crowd(): Promise<void> {
  const ending = new AbortController();
  const { signal } = ending;
  const ask = async <Answer>({ token }: TestPerson, path: string, body: object): Promise<Answer> => {
    const headers = { authorization: `Bearer ${token}`, 'x-ketto-request': '1' };
    const request = { method: 'POST', headers, body: JSON.stringify(body) };
    return (await (await fetch(`${server.address}/api/v1${path}`, request)).json()) as Answer;
  };
  const { id } = await ask<Call>(ann, '/calls', { conversationId: channel });
  // The answer is dropped on purpose: the call only makes the next reading start here, without the
  // preparations.
  await sinceLast();
  await Promise.all(
    people.map(async (person, number) => {
      // One person every 200 ms: number 0 at once, number 49 after 9.8 s.
      await pause((CROWD_MS / CROWD) * number);
      const { deviceKey } = await ask<Call>(person, `/calls/${id}/join`, {});
      const room = await fetch(`${server.address}/api/c/${deviceKey}/signals`, { signal });
      // The signals are read and thrown away, so that the stream keeps flowing. Aborting makes the
      // pipe fail, which the catch swallows.
      room.body?.pipeTo(new WritableStream()).catch(() => {});
      const headers = { authorization: `Bearer ${person.token}` };
      const events = await fetch(`${server.address}/api/v1/events`, { headers, signal });
      const readAgain = new WritableStream<string>({
        // The stream hands over the next piece only after this promise settles, so one person's
        // reads follow each other, and several call events in one piece cause a single read.
        write: async (text) => {
          if (text.includes('"type":"call"')) await fetch(`${server.address}/api/c/${deviceKey}`);
        },
      });
      // Not awaited, as the stream lasts until the abort; Promise.all would otherwise never come
      // to an end.
      events.body
        ?.pipeThrough(new TextDecoderStream())
        .pipeTo(readAgain)
        .catch(() => {});
    }),
  );
  await pause(500);
  // Read before the abort, so that closing the 100 streams does not count.
  const { delay } = await sinceLast();
  ending.abort();
  console.log(
    `While ${CROWD} people join within ${CROWD_MS / 1000} s, others wait ${delay.most.toFixed(1)} ms (99 of 100 times, at most 20), ${delay.longest.toFixed(0)} ms at the longest`,
  );
}

const sounds: number[] = [];
for (let run = 0; run < RUNS; run += 1) sounds.push(await untilSound());
console.log(`Sound comes ${(Math.min(...sounds) / 1000).toFixed(2)} s after "Accept" (at most 1)`);
console.log(
  `With ${CAMERAS} cameras each page takes ${(await cameras()).toFixed(2)} processors (at most 0.6)`,
);
// Closed first, so that the browser takes no processor time from the server while the crowd joins.
await browser.close();
await crowd();

await server.stop();
rmSync(data, { recursive: true, force: true });
process.exit();
