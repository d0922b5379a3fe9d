/**
 * Breaks. With 50,000 finished games the scoreboard answers within 50 ms (19 of 20 times). A frame of a breathing scene takes
 * under 2 ms of script at 1920 × 1080 with the processor slowed four times; on a dense screen without a graphics card each
 * scene still has 60 frames a second; and after ten minutes it takes as much memory as at the beginning. Needs built pages.
 */

import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium } from '@playwright/test';
import { moveClock } from '#server/core/clock.ts';
import { closeDatabase, openDatabase, write } from '#server/core/database.ts';
import { SESSION_COOKIE } from '#server/core/routes.ts';
import { makeOrganization, makePerson, type TestPerson } from '#server/core/testing.ts';
import { countResult } from '#server/domains/games/standings/count-result.ts';
import { domains } from '#server/domains/index.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { TWO_PLAYER_KINDS } from '#shared/vocabulary/games.ts';
import { launchOptions } from '../tests/support/chromium.ts';
import { startServer } from '../tests/support/server.ts';

/**
 * This and the next two can be set from the environment, for a shorter try.
 */
const GAMES = Number(process.env.GAMES ?? 50_000);
const SECONDS = Number(process.env.SECONDS ?? 5);
const MINUTES = Number(process.env.MINUTES ?? 10);
const PLAYERS = 200;
const ASKED = 60;
const MONTHS = 24;
const MONTH_MS = 30.4 * DAY_MS;

const inOrder = (all: readonly number[]) => all.toSorted((a, b) => a - b);
/**
 * Sorts a copy and takes the place at or below the share: for 60 times and 0.95 that is floor(59 ×
 * 0.95) = 56, the 57th. An empty list gives 0.
 */
const at = (all: readonly number[], share: number) => inOrder(all)[Math.floor((all.length - 1) * share)] ?? 0;

const data = mkdtempSync(join(tmpdir(), 'varno-bench-'));
const server = await startServer(data);
openDatabase(join(data, 'varno.db'), domains);
const organizationId = makeOrganization();
const people = Array.from({ length: PLAYERS }, (_, number) => makePerson(organizationId, `Person ${number}`));
const [ann] = people as [TestPerson, ...TestPerson[]];
// Goes back 24 months, and each round below comes forward by one, so the last games are counted at
// the present time.
moveClock(-MONTHS * MONTH_MS);
for (let month = 0; month < MONTHS; month += 1) {
  moveClock(MONTH_MS);
  write(() => {
    // 50,000 / 24 is no whole number, so each month gets 2,084 games and the total is 50,016.
    for (let game = 0; game < GAMES / MONTHS; game += 1) {
      // Game 3 sets person 3 against person 22. With 200 players nobody meets themselves: that
      // would need 6 × game + 1 to divide by 200, and it is odd.
      const [host, opponent] = [people[game % PLAYERS], people[(game * 7 + 1) % PLAYERS]];
      const kind = TWO_PLAYER_KINDS[game % TWO_PLAYER_KINDS.length];
      if (!host || !opponent || !kind || host === opponent) continue;
      const pair = { organizationId, kind, hostId: host.membershipId, opponentId: opponent.membershipId };
      countResult(pair, ([0, 1, null] as const)[game % 3] ?? null);
    }
  });
}
closeDatabase();

const headers = { authorization: `Bearer ${ann.token}` };
for (const period of ['month', 'all']) {
  const times: number[] = [];
  for (let turn = 0; turn < ASKED; turn += 1) {
    const start = performance.now();
    const answer = await fetch(`${server.address}/api/v1/recess/scoreboard?period=${period}`, { headers });
    // The time includes reading the whole answer.
    await answer.text();
    times.push(performance.now() - start);
  }
  console.log(
    `The scoreboard of ${GAMES} games (${period}): ${at(times, 0.5).toFixed(1)} ms (half), ${at(times, 0.95).toFixed(1)} ms (19 of 20, at most 50 ms)`,
  );
}

const browser = await chromium.launch(launchOptions);

/** Begins to breathe before a scene. `density`: pixels of the screen for each of the page's. */
async function breathe(scene: string, density: number) {
  const context = await browser.newContext({
    baseURL: server.address,
    viewport: { width: 1920, height: 1080 },
    deviceScaleFactor: density,
  });
  await context.addCookies([{ name: SESSION_COOKIE, value: ann.token, url: server.address }]);
  // Runs before the page's own scripts, so whatever they draw with already goes through the
  // wrapper.
  await context.addInitScript(() => {
    const frames: number[] = [];
    // Bound to the window, because the browser's function throws when it is called on something
    // else.
    const ask = window.requestAnimationFrame.bind(window);
    // Hands back the browser's own number, so that cancelling a frame still works. Only the script
    // of the callback is timed, not the painting after it.
    window.requestAnimationFrame = (callback) =>
      ask((time) => {
        const start = performance.now();
        callback(time);
        frames.push(performance.now() - start);
      });
    Object.assign(window, { frames });
  });
  const page = await context.newPage();
  await page.goto('/app/recess/breathe');
  // An exact name, so that a scene isn't mistaken for a button whose label merely contains it.
  await page.getByRole('button', { name: scene, exact: true }).click();
  await page.getByRole('button', { name: '10 min' }).click();
  await page.getByRole('button', { name: 'Start', exact: true }).click();
  const devTools = await context.newCDPSession(page);
  return { page, devTools, close: () => context.close() };
}

const SCENES = ['Leaves', 'Ocean', 'Rain', 'Night', 'Forest stream', 'Snowfall', 'Campfire', 'Desert dusk'];
for (const scene of SCENES) {
  const { page, devTools, close } = await breathe(scene, 1);
  await devTools.send('Emulation.setCPUThrottlingRate', { rate: 4 });
  await page.waitForTimeout(1000);
  const frames = await page.evaluate(async (seconds) => {
    const { frames } = window as unknown as { frames: number[] };
    // Emptied in place: the wrapper keeps pushing into this very array, so a new one would stay
    // empty.
    frames.length = 0;
    await new Promise((resolve) => setTimeout(resolve, seconds * 1000));
    return frames;
  }, SECONDS);
  // Closed before the dense screen opens, so that the two scenes don't share the processor.
  await close();

  const dense = await breathe(scene, 2);
  await dense.page.waitForTimeout(1000);
  const shown = await dense.page.evaluate(async (seconds) => {
    const { frames } = window as unknown as { frames: number[] };
    frames.length = 0;
    await new Promise((resolve) => setTimeout(resolve, seconds * 1000));
    // Only the number is needed here: 300 callbacks in 5 seconds give 60 a second.
    return frames.length;
  }, SECONDS);
  await dense.close();
  console.log(
    `${scene}: ${at(frames, 0.5).toFixed(2)} ms of script a frame (half), ${at(frames, 0.95).toFixed(2)} ms (19 of 20, at most 2 ms); ${(shown / SECONDS).toFixed(0)} frames a second on a dense screen (60)`,
  );
}

const { page, devTools } = await breathe('Leaves', 1);
const memory = async () => {
  // Without this, garbage that just hasn't been collected yet would count as growth.
  await devTools.send('HeapProfiler.collectGarbage');
  const { usedSize } = await devTools.send('Runtime.getHeapUsage');
  return usedSize / 1024 / 1024;
};
// With ten minutes the two waits are 10 and 580 seconds, so the second reading comes about ten
// seconds before the scene ends.
await page.waitForTimeout(10_000);
const before = await memory();
// It ends by itself after ten.
await page.waitForTimeout(MINUTES * 60_000 - 20_000);
console.log(
  `Memory of the page: ${before.toFixed(1)} MB after ten seconds, ${(await memory()).toFixed(1)} MB after ${MINUTES} minutes (the same)`,
);

await browser.close();
await server.stop();
// Deleted only once the server that uses the directory has stopped.
rmSync(data, { recursive: true, force: true });
process.exit();
