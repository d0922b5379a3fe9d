/**
 * What it costs to let Sibbo listen. Listening to eight people who all talk takes the host's page less than 0.05 of a processor, and
 * after twenty times nothing of it is left there. With 50 people in a call and 500 notes, the server keeps nobody waiting for more than
 * 20 ms (99 of 100 times). What else the computer does changes from one second to the next, so it listens and rests in turn.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { chromium, type Page } from '@playwright/test';
import { build, preview } from 'vite';
import { closeDatabase, insert, openDatabase, run, sql, write } from '#server/core/database.ts';
import { makeOrganization, makePerson, type TestPerson } from '#server/core/testing.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { domains } from '#server/domains/index.ts';
import type { Call } from '#shared/records/calls.ts';
import type { CallSibboState, ListeningBegun } from '#shared/records/listening.ts';
import { launchOptions } from '../tests/support/chromium.ts';
import { startServer } from '../tests/support/server.ts';
import { monitoring, sinceLast } from '../tests/support/server-monitor.ts';

/**
 * An odd number, so that there is one middle turn.
 */
const TURNS = 7;
const SPEAKERS = 8;
const WATCHED_MS = 4000;
/** Its own beginning does not count. */
const BEGINS_MS = 1000;
const ROUNDS = 20;
const CROWD = 50;
const NOTES = 500;
const POLLS_MS = 4000;

const site = {
  root: 'tests/listen-page',
  publicDir: '../../app/www',
  logLevel: 'error',
  build: { outDir: '../../.cache/listen-page', emptyOutDir: true },
} as const;
await build(site);
const begun = { session: 'x'.repeat(36), nextSeq: 0, notice: 'call', beatMs: 15_000 } as const;
/**
 * Every request of the made-up call gets this same body, whatever it asked for. `satisfies` makes
 * the type check fail if the real answer takes another shape.
 */
const answer = JSON.stringify({ ...begun, announced: true, state: 'live' } satisfies ListeningBegun);
const pages = await preview({
  ...site,
  preview: { host: '127.0.0.1', port: 0 },
  plugins: [
    {
      name: 'made-up-call',
      // Not by the test's own interception: the browser would copy all sound for it once more.
      configurePreviewServer: ({ middlewares }) =>
        void middlewares.use((request, response, next) => {
          // Everything else goes on to the preview, which serves the built page.
          if (!request.url?.includes('/calls/1/sibbo/')) return next();
          // The body is read and thrown away. Unless something reads it, `end` does not come, and
          // the page would wait for its answer forever.
          request.resume().on('end', () => {
            response.setHeader('Content-Type', 'application/json').end(answer);
          });
          return undefined;
        }),
    },
  ],
});
const browser = await chromium.launch({
  ...launchOptions,
  args: [...launchOptions.args, '--autoplay-policy=no-user-gesture-required'],
});
/**
 * Belongs to the browser and not to one page, because the processor time is asked for all its
 * processes.
 */
const devTools = await browser.newBrowserCDPSession();

/** Counts what it opens and has not closed. */
function countOpen(): void {
  // This function runs inside the page, so it can use nothing from this module. The sets hold on
  // to what they count, so nothing drops out by garbage collection: a context has to be closed and
  // a timer cleared.
  const contexts = new Set<AudioContext>();
  const timers = new Set<number>();
  window.AudioContext = class extends AudioContext {
    constructor(options?: AudioContextOptions) {
      super(options);
      contexts.add(this);
    }
  };
  // The originals are taken before they are replaced, and bound because they need the window as
  // their `this`.
  const [begin, end] = [window.setInterval.bind(window), window.clearInterval.bind(window)];
  Object.assign(window, {
    setInterval: (...given: Parameters<typeof begin>) => {
      const timer = begin(...given);
      timers.add(timer);
      return timer;
    },
    clearInterval: (timer: number) => {
      timers.delete(timer);
      end(timer);
    },
    countOpen: () => [[...contexts].filter(({ state }) => state !== 'closed').length, timers.size],
  });
}

async function openPage(): Promise<Page> {
  const page = await browser.newPage();
  // Has to come before `goto`, so that the replacements are in place before the page's own scripts
  // run.
  await page.addInitScript(countOpen);
  // The preview asks for port 0, which means any free one, so the address is known only now.
  await page.goto(pages.resolvedUrls?.local[0] ?? '');
  await page.waitForFunction(() => 'listening' in window);
  await page.evaluate((people) => window.listening.gather(people), SPEAKERS);
  return page;
}

/** Of all the browser's processes, in ms. */
async function processorTime(): Promise<number> {
  // `cpuTime` comes in seconds, hence the factor of 1000.
  const { processInfo } = await devTools.send('SystemInfo.getProcessInfo');
  return processInfo.reduce((sum, { cpuTime }) => sum + cpuTime * 1000, 0);
}

/**
 * Processor time divided by the time that really passed, which may be a little more than the
 * pause. 200 ms of work within 4000 ms make 0.05, and several busy processors can make more than
 * 1.
 */
async function share(): Promise<number> {
  const [time, start] = [await processorTime(), performance.now()];
  await pause(WATCHED_MS);
  return ((await processorTime()) - time) / (performance.now() - start);
}

const page = await openPage();
/** Processors that listening takes, besides the people's own voices. */
const costs: number[] = [];
for (let turn = 0; turn < TURNS; turn += 1) {
  // Measured anew in each turn, with the same people talking, so that only listening makes the
  // difference: 0.34 after 0.30 is a cost of 0.04.
  const without = await share();
  await page.evaluate(() => window.listening.begin());
  await pause(BEGINS_MS);
  costs.push((await share()) - without);
  await page.evaluate(() => window.listening.end());
  // What ending still has to do should not count as rest in the next turn.
  await pause(BEGINS_MS);
}
/**
 * The middle of the seven costs, at index 3. A turn that something else disturbed hardly moves it.
 */
const middle = costs.toSorted((one, other) => one - other)[Math.floor(TURNS / 2)] ?? 0;
console.log(`Listening to ${SPEAKERS} people takes ${middle.toFixed(3)} processors (less than 0.05)`);

const countLeft = () => page.evaluate(() => (window as unknown as { countOpen: () => number[] }).countOpen());
/**
 * The page may keep some open for itself, so only what the rounds add to these numbers is told.
 */
const [contexts = 0, timers = 0] = await countLeft();
for (let round = 0; round < ROUNDS; round += 1) {
  await page.evaluate(() => window.listening.begin());
  await page.evaluate(() => window.listening.end());
}
// Closing an audio context is asynchronous, so the last ones get a moment before the count.
await pause(1000);
const [contextsLeft = 0, timersLeft = 0] = await countLeft();
console.log(
  `After ${ROUNDS} times ${contextsLeft - contexts} audio contexts and ${timersLeft - timers} timers are left (none)`,
);
await browser.close();
await pages.close();

const data = mkdtempSync(join(tmpdir(), 'varno-bench-'));
const server = await startServer(data, monitoring);
openDatabase(join(data, 'varno.db'), domains);
const organizationId = makeOrganization();
const people = Array.from({ length: CROWD }, (_, number) => makePerson(organizationId, `Person ${number}`));
const [host] = people as [TestPerson];
const channel = makeConversation(people, { name: 'everyone' });
write(() => {
  run(sql`insert into qimoSwitches (organizationId, enabled) values (${organizationId}, true)`);
  insert('qimoConsents', { membershipId: host.membershipId, givenAt: new Date().toISOString() });
});

async function ask<Answer>(
  { token }: TestPerson,
  method: string,
  path: string,
  more: Record<string, string> = {},
  body?: object,
): Promise<{ answer: Answer; etag: string }> {
  // `more` comes last, for the condition that the polls send along.
  const headers = { authorization: `Bearer ${token}`, 'x-ketto-request': '1', ...more };
  const request = { method, headers, ...(body && { body: JSON.stringify(body) }) };
  const response = await fetch(`${server.address}/api/v1${path}`, request);
  const text = await response.text();
  // An answer without a body, such as 304, becomes `null`, and a missing `etag` an empty string.
  return { answer: (text ? JSON.parse(text) : null) as Answer, etag: response.headers.get('etag') ?? '' };
}

const { answer: call } = await ask<Call>(host, 'POST', '/calls', {}, { conversationId: channel });
const path = `/calls/${call.id}/sibbo`;
// The host started the call, so only the other 49 join.
for (const person of people.slice(1)) await ask(person, 'POST', `/calls/${call.id}/join`, {}, {});
const { answer: added } = await ask<CallSibboState>(host, 'POST', path, {}, { canListen: true });
const meetingId = added.sibbo?.meetingId ?? '';
const { answer: listener } = await ask<ListeningBegun>(host, 'POST', `${path}/listen`);
await ask(host, 'POST', `${path}/announced`, {}, { session: listener.session });
// Written straight into the database, and only now, because the notes need the id of the meeting
// that the request above began.
write(() => {
  for (let n = 1; n <= NOTES; n += 1) {
    // About 100 characters each, so 500 notes make an answer of some size.
    const text = `Note ${n}: ${'we agreed on something '.repeat(4)}`;
    insert('meetingNotes', { meetingId, n, label: 'note', text, at: new Date().toISOString() });
  }
});
closeDatabase();

const ending = new AbortController();
// The result is dropped: the call only sets the beginning, so that the preparations above do not
// count.
await sinceLast();
const looking = people.map(async (person, number) => {
  // The people begin 80 ms apart (4000 / 50), the last one after 3920 ms, so their polls are
  // spread evenly instead of coming all at once.
  await pause((POLLS_MS / CROWD) * number);
  let known = '';
  while (!ending.signal.aborted) {
    // The first poll has no condition. Each later one names the state it got last, so that the
    // server need not send the notes again while nothing has changed.
    const { etag } = await ask(person, 'GET', path, known ? { 'if-none-match': known } : {});
    known = etag;
    await pause(POLLS_MS);
  }
});
// A new note now and then, so that everybody gets all of them again.
for (let second = 0; second < 3; second += 1) {
  await pause(POLLS_MS);
  await ask(host, 'POST', `${path}/mark`);
}
/**
 * Taken while everybody still polls. Afterwards the loops finish their pauses, and the server must
 * not stop before that.
 */
const { delay } = await sinceLast();
ending.abort();
await Promise.all(looking);
console.log(
  `With ${CROWD} people and ${NOTES} notes others wait ${delay.most.toFixed(1)} ms (99 of 100 times, at most 20), ${delay.longest.toFixed(0)} ms at the longest`,
);

await server.stop();
rmSync(data, { recursive: true, force: true });
process.exit();
