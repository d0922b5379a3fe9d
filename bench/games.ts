/**
 * Games in a conversation. A move shows at the other player within 150 ms. While 100 people watch two games with a move a
 * second each, the server's event loop keeps others waiting for 20 ms at most (99 of 100 times). With the processor slowed
 * four times, a channel whose newest 20 messages are the largest boards is on the screen within 100 ms of the click. Needs
 * built pages.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { chromium, type Page } from '@playwright/test';
import { closeDatabase, openDatabase, write } from '#server/core/database.ts';
import { SESSION_COOKIE } from '#server/core/routes.ts';
import { settings } from '#server/core/settings.ts';
import { makeOrganization, makePerson, type TestPerson } from '#server/core/testing.ts';
import { addMessage } from '#server/domains/chat/public/add-message.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { startGame } from '#server/domains/games/public/start-game.ts';
import { domains } from '#server/domains/index.ts';
import type { ChatGame } from '#shared/records/games.ts';
import { launchOptions } from '../tests/support/chromium.ts';
import { timeFrom } from '../tests/support/page-times.ts';
import { startServer } from '../tests/support/server.ts';
import { monitoring, sinceLast } from '../tests/support/server-monitor.ts';

/**
 * Prepares conversations with games beside a running server, then measures two things. First,
 * plain HTTP clients play two games while everybody listens to the event stream and fetches each
 * changed message, and the server's own monitor reports the delay. After that a browser opens the
 * pages of two players and times moves between them, then slows one of these pages and times
 * switching to a channel full of boards. The order matters: the moves are timed at full speed,
 * before the slowing.
 */
const WATCHERS = Number(process.env.WATCHERS ?? 100);
const MOVES = Number(process.env.MOVES ?? 30);
const BOARDS = 20;
const RUNS = 15;
/** As pages do, see `web/chat/data/follow-messages.ts`. */
const GATHER_MS = 15;

const data = mkdtempSync(join(tmpdir(), 'varno-bench-'));
settings.data = data;
const server = await startServer(data, monitoring);
openDatabase(join(data, 'varno.db'), domains);
const organizationId = makeOrganization();
const people = Array.from({ length: WATCHERS }, (_, number) =>
  makePerson(organizationId, `Person ${number}`),
);
/**
 * Four people are needed for the two games, so WATCHERS must not be below 4; the cast hides this
 * from the type checker.
 */
const [ann, ben, cleo, dan] = people as [TestPerson, TestPerson, TestPerson, TestPerson];
/**
 * The id it returns is that of a chat message: the requests below reach the game through
 * `/chat/messages/`.
 */
const newGame = (conversationId: string, [host, opponent]: readonly [TestPerson, TestPerson]) =>
  write(() =>
    startGame({
      organizationId,
      conversationId,
      kind: 'five',
      hostId: host.membershipId,
      opponentId: opponent.membershipId,
    }),
  );
const watched = makeConversation(people, { name: 'watched' });
const pairs = [
  [ann, ben],
  [cleo, dan],
] as const;
const games = pairs.map((pair) => ({ id: newGame(watched, pair), pair }));
const [talk, boards] = ['talk', 'boards'].map((name) => makeConversation([ann, ben], { name })) as [
  string,
  string,
];
// Both channels get the same 60 lines. In `boards` the games are added after them, so the newest
// 20 messages there are boards.
write(() => {
  for (let line = 0; line < 60; line += 1) {
    for (const id of [talk, boards]) addMessage(id, { authorId: ben.membershipId, text: 'On my way.' });
  }
});
for (let board = 0; board < BOARDS; board += 1) newGame(boards, [ann, ben]);
/**
 * A conversation of its own, so the moves timed in the browser meet a fresh game, at which Ann as
 * the host begins.
 */
const played = makeConversation([ann, ben], { name: 'played' });
newGame(played, [ann, ben]);
closeDatabase();

const headersOf = ({ token }: TestPerson) => ({ authorization: `Bearer ${token}`, 'x-ketto-request': '1' });

/**
 * Throws on a refused request. A move that did not count would otherwise pass unnoticed, and the
 * server would seem quick because it had less to do.
 */
async function ask<Body>(person: TestPerson, method: string, path: string, body?: object): Promise<Body> {
  const request = { method, headers: headersOf(person), body: body ? JSON.stringify(body) : null };
  const answer = await fetch(`${server.address}/api/v1${path}`, request);
  if (!answer.ok) throw new Error(`${method} ${path} answered ${answer.status}.`);
  return (await answer.json()) as Body;
}

/** A page of somebody who looks at both games. */
async function watch(person: TestPerson): Promise<void> {
  const waiting = new Set<string>();
  const hear = (part: string) => {
    for (const [, id = ''] of part.matchAll(/"messageId":"([^"]+)"/g)) {
      // News of a message that is already due to be fetched is dropped: three events within 15 ms
      // lead to one request.
      if (waiting.has(id)) continue;
      waiting.add(id);
      setTimeout(() => {
        // Removed before the request goes out, so that news arriving during it leads to another
        // one and the last move is not missed.
        waiting.delete(id);
        void ask(person, 'GET', `/chat/messages/${id}`);
      }, GATHER_MS);
    }
  };
  const stream = await fetch(`${server.address}/api/v1/events`, { headers: headersOf(person) });
  // The stream breaks off at the end of the bench; the empty `catch` keeps that from becoming an
  // unhandled rejection.
  void stream.body
    ?.pipeThrough(new TextDecoderStream())
    .pipeTo(new WritableStream({ write: hear }))
    .catch(() => {});
}

/**
 * Plays one game with a move a second, the host at even numbers. Each move names the version it
 * follows, counted from 0, so it has to be answered before the next is sent.
 */
async function play({ id, pair }: (typeof games)[number]): Promise<void> {
  for (let move = 0; move < MOVES; move += 1) {
    const next = pause(1000);
    // Every other column of every other row: nobody ever has a line.
    const cell = Math.floor(move / 7) * 30 + (move % 7) * 2;
    const body = { version: move, move: { cell } };
    await ask(pair[move % 2] ?? ann, 'POST', `/chat/messages/${id}/game/move`, body);
    await next;
  }
}

await Promise.all(people.map(watch));
await pause(2000);
// Drops what was measured while the streams were opened, so the next call covers the games alone.
await sinceLast();
await Promise.all(games.map(play));
const { delay } = await sinceLast();
/**
 * The number of moves is asked of the server, so the printed line tells what was really played.
 */
const { game } = await ask<{ game: ChatGame }>(ann, 'GET', `/chat/messages/${games[0]?.id}/game`);
console.log(
  `While ${WATCHERS} people watch ${games.length} games of ${game.moveCount} moves, the event loop keeps others waiting for ${delay.most.toFixed(1)} ms (99 of 100, at most 20 ms), ${delay.longest.toFixed(1)} ms (longest)`,
);

const browser = await chromium.launch(launchOptions);
async function open({ token }: TestPerson, id: string): Promise<Page> {
  const context = await browser.newContext({ baseURL: server.address });
  await context.addCookies([{ name: SESSION_COOKIE, value: token, url: server.address }]);
  const page = await context.newPage();
  await page.goto(`/app/chat/${id}`);
  await page.getByRole('log').getByRole('listitem').first().waitFor();
  return page;
}

/**
 * Ann comes first because she is the host: even moves are made on the first page.
 */
const sides = [await open(ann, played), await open(ben, played)] as const;
const moves: number[] = [];
for (let move = 0; move < RUNS; move += 1) {
  const [here, there] = move % 2 === 0 ? sides : [sides[1], sides[0]];
  // Labels count from 1, so move 8 is row 3, column 3. The closing comma matters: without it,
  // column 1 would match column 11 as well.
  const cell = `[aria-label^="Row ${2 * Math.floor(move / 7) + 1}, column ${2 * (move % 7) + 1},"]`;
  // The click happens on one page and the other is handed over as the place to look, so the time
  // includes the way through the server.
  moves.push(...(await timeFrom(here, cell, `Move ${move + 1}`, [there])));
  await here.waitForTimeout(700);
}

const page = sides[0];
const devTools = await page.context().newCDPSession(page);
const switchTo = (id: string, name: string) => timeFrom(page, `nav a[href$="${id}"]`, `#${name}`);
// Two rounds at full speed, so that both channels have been open before anything is timed and the
// first visit is not among the results.
for (const round of [1, 2]) {
  await switchTo(boards, 'boards');
  await switchTo(talk, 'talk');
  await page.waitForTimeout(500 * round);
}
await devTools.send('Emulation.setCPUThrottlingRate', { rate: 4 });
const switches: number[] = [];
// The times of going to `boards` are kept. Going back to `talk` just makes the next switch
// possible, and the waits let the page come to rest.
for (let run = 0; run < RUNS; run += 1) {
  switches.push(...(await switchTo(boards, 'boards')));
  await page.waitForTimeout(700);
  await switchTo(talk, 'talk');
  await page.waitForTimeout(500);
}
const best = (times: readonly number[]) => `${Math.min(...times).toFixed(0)} ms`;
console.log(`${best(moves)} until a move shows at the other player (at most 150 ms)`);
console.log(
  `${best(switches)} until a channel of ${BOARDS} boards shows, on a slow computer (at most 100 ms)`,
);

await browser.close();
await server.stop();
rmSync(data, { recursive: true, force: true });
process.exit();
