/**
 * Games for a whole conversation. While 50 people in one game ask every second and answer every three, the server's event
 * loop keeps others waiting for 20 ms at most (99 of 100 times), and they have 19 of 20 answers within 50 ms. With the
 * processor slowed four times, the line of Sketch & Guess is on the screen with the frame after the pen's movement. Needs
 * built pages.
 */
import { randomUUID } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { chromium } from '@playwright/test';
import { closeDatabase, openDatabase } from '#server/core/database.ts';
import { SESSION_COOKIE } from '#server/core/routes.ts';
import { makeOrganization, makePerson, type TestPerson } from '#server/core/testing.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { domains } from '#server/domains/index.ts';
import type { ChatMessage } from '#shared/records/chat.ts';
import type { GroupGameOf } from '#shared/records/group-games.ts';
import type { GroupGameKind } from '#shared/vocabulary/games.ts';
import { launchOptions } from '../tests/support/chromium.ts';
import { startServer } from '../tests/support/server.ts';
import { monitoring, sinceLast } from '../tests/support/server-monitor.ts';

/**
 * Measures two games in one conversation. In the first, all people ask for the game and send words
 * over HTTP, while `timed` collects the answers' times in one shared list and the server's monitor
 * records its delay. When that load is over, a smaller sketching game begins, the person who has
 * to draw is found by asking, and a slowed browser draws lines as that person. A listener in the
 * page gathers the time for each movement, and the list is fetched at the end.
 */
const PLAYERS = Number(process.env.PLAYERS ?? 50);
const SECONDS = Number(process.env.SECONDS ?? 60);
const ANSWER_EVERY = 3;
const LINES = 12;
const FRAME_MS = 1000 / 60;

const data = mkdtempSync(join(tmpdir(), 'varno-bench-'));
const server = await startServer(data, monitoring);
openDatabase(join(data, 'varno.db'), domains);
const organizationId = makeOrganization();
const people = Array.from({ length: PLAYERS }, (_, number) => makePerson(organizationId, `Person ${number}`));
/**
 * The sketching game takes the host and two others, so PLAYERS must be at least 3.
 */
const [host, ...others] = people as [TestPerson, ...TestPerson[]];
const conversationId = makeConversation(people, { name: 'friday' });
closeDatabase();

const headersOf = ({ token }: TestPerson) => ({ authorization: `Bearer ${token}`, 'x-ketto-request': '1' });
/**
 * Returns the answer whatever its status. A 304 and a refused word are both normal here, so
 * callers look at the status where it matters. `more` is spread last and can replace a header.
 */
const ask = (person: TestPerson, method: string, path: string, body?: object, more: object = {}) =>
  fetch(`${server.address}/api/v1${path}`, {
    method,
    headers: { ...headersOf(person), ...more },
    body: body ? JSON.stringify(body) : null,
  });

/** A game that everybody plays. Answers where it is asked for. */
async function begin(kind: GroupGameKind, players: readonly TestPerson[]): Promise<string> {
  const body = { groupGame: { kind, options: {} }, clientKey: randomUUID() };
  const posted = await ask(host, 'POST', `/chat/conversations/${conversationId}/messages`, body);
  const path = `/chat/messages/${((await posted.json()) as ChatMessage).id}/group`;
  await Promise.all(players.map((person) => ask(person, 'POST', `${path}/join`)));
  const started = await ask(host, 'POST', `${path}/start`);
  if (!started.ok) throw new Error(`The game did not begin: ${await started.text()}`);
  return path;
}

const times: number[] = [];
async function timed(request: () => Promise<Response>): Promise<Response> {
  const start = performance.now();
  const answer = await request();
  // Reads a copy to its end, so the time covers the whole body and the caller can still read the
  // original. The list mixes states and words, and the printed shares are taken over both.
  await answer.clone().text();
  times.push(performance.now() - start);
  return answer;
}

/** Asks as pages do, with what is known already, and types a word now and then: most are not there. */
async function play(person: TestPerson, path: string): Promise<void> {
  // Spreads the people over the first second; otherwise all requests would arrive together each
  // time.
  await pause(Math.random() * 1000);
  let [etag, version] = ['', 0];
  let letters: readonly string[] = [];
  for (let second = 0; second < SECONDS; second += 1) {
    const next = pause(1000);
    const answer = await timed(() => ask(person, 'GET', path, undefined, { 'if-none-match': etag }));
    // With any other status, such as 304, nothing has changed, and the tag, version and letters
    // from before stay in use.
    if (answer.status === 200) {
      etag = answer.headers.get('etag') ?? '';
      const game = (await answer.json()) as GroupGameOf<'grid'>;
      version = game.version;
      letters = game.view?.letters ?? [];
    }
    // Words go out in seconds 0, 3, 6 and so on. In 60 seconds a person makes 60 requests for the
    // state and sends 20 words, which makes 4,000 times for 50 people.
    if (second % ANSWER_EVERY === 0) {
      // Letters are drawn independently, so the same one may come twice. While none are known, the
      // picks are undefined and join to an empty word.
      const word = [0, 1, 2].map(() => letters[Math.floor(Math.random() * letters.length)]).join('');
      await timed(() => ask(person, 'POST', `${path}/move`, { version, move: { type: 'word', word } }));
    }
    await next;
  }
}

const race = await begin('grid', others);
await pause(1000);
// Leaves posting, joining and starting out of the measured span.
await sinceLast();
await Promise.all(people.map((person) => play(person, race)));
const { delay } = await sinceLast();
const inOrder = (all: readonly number[]) => all.toSorted((a, b) => a - b);
/**
 * The value at a rank of the sorted list: for 4,000 times and 0.95 that is index floor(3999 ×
 * 0.95) = 3799. An empty list gives 0.
 */
const at = (all: readonly number[], share: number) => inOrder(all)[Math.floor((all.length - 1) * share)] ?? 0;
console.log(
  `${PLAYERS} people in one game: the event loop keeps others waiting for ${delay.most.toFixed(1)} ms (99 of 100, at most 20 ms), ${delay.longest.toFixed(1)} ms (longest); answers after ${at(times, 0.5).toFixed(1)} ms (half), ${at(times, 0.95).toFixed(1)} ms (19 of 20, at most 50 ms)`,
);

/**
 * Launched when the load is over, so the browser takes no processor time from the server's
 * measurement.
 */
const browser = await chromium.launch(launchOptions);
const sketch = await begin('sketch', others.slice(0, 2));
/**
 * Each of the three asks as themselves, as the view depends on who asks: a word in it marks the
 * one who draws. If nobody has one, the host is taken.
 */
const views = await Promise.all(
  people.slice(0, 3).map(async (person) => {
    const { view } = (await (await ask(person, 'GET', sketch)).json()) as GroupGameOf<'sketch'>;
    return { person, word: view?.word };
  }),
);
const drawer = views.find(({ word }) => word)?.person ?? host;
const context = await browser.newContext({ baseURL: server.address });
await context.addCookies([{ name: SESSION_COOKIE, value: drawer.token, url: server.address }]);
const page = await context.newPage();
await page.goto(`/app/chat/${conversationId}`);
const paper = page.getByRole('img', { name: 'Sketch' });
// Has to come before `boundingBox`: the mouse takes positions in the window, and scrolling later
// would move the paper away from them.
await paper.scrollIntoViewIfNeeded();
const devTools = await context.newCDPSession(page);
await devTools.send('Emulation.setCPUThrottlingRate', { rate: 4 });
/** From the pen's movement to the end of the frame that shows its line, without the wait for that frame to begin. */
await page.evaluate(() => {
  // The list hangs on `window`, so that a later `evaluate` can fetch it.
  const lags: number[] = [];
  Object.assign(window, { lags });
  document.addEventListener(
    'pointermove',
    ({ buttons }) => {
      // Moving to the start of a line happens without a button pressed and draws nothing, so it is
      // not counted.
      if (buttons === 0) return;
      const moved = performance.now();
      // The frame's callback runs before painting and the timeout after it. Listening in the
      // capture phase starts the clock ahead of the paper's own handlers, so their work is
      // included.
      requestAnimationFrame(() => setTimeout(() => lags.push(performance.now() - moved)));
    },
    { capture: true },
  );
});
const box = await paper.boundingBox();
if (!box) throw new Error('There is no paper to draw on.');
// Lines keep 20 pixels from the edges. On paper 400 high they start 360 / 12 = 30 apart, at 20, 50
// and so on up to 350. The zigzag adds 0 to 18, so the last one ends at 368 and neighbours do not
// touch.
for (let line = 0; line < LINES; line += 1) {
  const y = box.y + 20 + line * ((box.height - 40) / LINES);
  await page.mouse.move(box.x + 20, y);
  await page.mouse.down();
  for (let step = 0; step < 60; step += 1) {
    await page.mouse.move(box.x + 20 + step * ((box.width - 40) / 60), y + (step % 7) * 3);
  }
  await page.mouse.up();
}
const lags = await page.evaluate(() => (window as unknown as { lags: number[] }).lags);
console.log(
  `The pen's line, with the processor slowed four times: ${at(lags, 0.5).toFixed(1)} ms (half), ${at(lags, 0.95).toFixed(1)} ms (19 of 20, at most one frame and what it takes to draw it: ${(2 * FRAME_MS).toFixed(0)} ms)`,
);

await browser.close();
await server.stop();
rmSync(data, { recursive: true, force: true });
process.exit();
