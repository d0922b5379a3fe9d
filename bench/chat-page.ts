/**
 * How team chat feels. With the processor slowed four times, another conversation is on the screen within 100 ms of the
 * click. A channel of 5,000 messages scrolls without a frame over 50 ms. One's own message shows within a frame, and at a
 * colleague's within 150 ms. After 500 switches among 50 channels the page holds at most 30 % more than after the first
 * 50. Whatever else the computer does slows it too, so the best of several runs counts. Needs built pages.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium, type Page } from '@playwright/test';
import { closeDatabase, openDatabase, write } from '#server/core/database.ts';
import { SESSION_COOKIE } from '#server/core/routes.ts';
import { makeOrganization, makePerson, type TestPerson } from '#server/core/testing.ts';
import { addMessage } from '#server/domains/chat/public/add-message.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { domains } from '#server/domains/index.ts';
import { launchOptions } from '../tests/support/chromium.ts';
import { timeFrom } from '../tests/support/page-times.ts';
import { startServer } from '../tests/support/server.ts';

const CHANNELS = 50;
/**
 * Has to be larger than CHANNELS, as memoryAfterSwitches() compares its readings after 50 and
 * after 500 switches.
 */
const SWITCHES = 500;
const RUNS = 15;
const LONG = 5000;
/**
 * Bold text, a link, a list and line breaks, so that rows differ in height and in the work of
 * drawing them.
 */
const SAID = [
  'The van is back, and the boiler in Mill Lane is warm again.',
  'Who has a *gas valve*? Mrs Ashworth waits since 8:00, see https://example.com/jobs/1042',
  'On my way.',
  'Two things:\n- the school wants the afternoon\n- Harbour Street 30 has no hot water',
  'Thanks!',
];

const data = mkdtempSync(join(tmpdir(), 'varno-bench-'));
const server = await startServer(data);
openDatabase(join(data, 'varno.db'), domains);
const organizationId = makeOrganization();
const [ann, ben] = [makePerson(organizationId, 'Ann Marlow'), makePerson(organizationId, 'Ben Finch')];

function fillChannel(name: string, length: number): string {
  const id = makeConversation([ann, ben], { name });
  write(() => {
    for (let number = 0; number < length; number += 1) {
      // Every third message is Ann's: 20 of the 60 in a short channel, the other 40 are Ben's.
      const { membershipId: authorId } = number % 3 === 0 ? ann : ben;
      addMessage(id, { authorId, text: SAID[number % SAID.length] ?? '' });
    }
  });
  return id;
}
const names = Array.from({ length: CHANNELS }, (_, number) => `channel-${number}`);
const channels = names.map((name) => fillChannel(name, 60));
const long = fillChannel('long', LONG);
closeDatabase();

const browser = await chromium.launch(launchOptions);
async function open({ token }: TestPerson, id: string): Promise<Page> {
  const context = await browser.newContext({ baseURL: server.address });
  await context.addCookies([{ name: SESSION_COOKIE, value: token, url: server.address }]);
  const page = await context.newPage();
  await page.goto(`/app/chat/${id}`);
  // Callers get the page only once a message is on the screen, so the first loading is not part of
  // what they measure.
  await page.getByRole('log').getByRole('listitem').first().waitFor();
  return page;
}

/**
 * timeFrom() gets the link to click and the text that has to show. It answers a list of times,
 * which is why callers spread it.
 */
const switchTo = (page: Page, channel: number) =>
  timeFrom(page, `nav a[href$="${channels[channel]}"]`, `#${names[channel]}`);

async function slowSwitches(page: Page): Promise<number[]> {
  const devTools = await page.context().newCDPSession(page);
  // Visits both channels once without timing them and ends on channel 1, so that the first timed
  // switch, to channel 2, really changes something.
  for (const channel of [1, 2, 1]) await switchTo(page, channel);
  await page.waitForTimeout(1000);
  // Slowed only after the visits above, and set back below, because the same page is used again
  // for the memory.
  await devTools.send('Emulation.setCPUThrottlingRate', { rate: 4 });
  const times: number[] = [];
  for (let run = 0; run < RUNS; run += 1) {
    // Goes back and forth: run 0 opens channel 2, run 1 channel 1, and so on.
    times.push(...(await switchTo(page, 2 - (run % 2))));
    await page.waitForTimeout(500);
  }
  await devTools.send('Emulation.setCPUThrottlingRate', { rate: 1 });
  return times;
}

async function sending(): Promise<{ own: number[]; theirs: number[] }> {
  const [here, there] = [await open(ann, long), await open(ben, long)];
  const times = { own: [] as number[], theirs: [] as number[] };
  for (let run = 0; run < RUNS; run += 1) {
    // A new text for each run. One that was already in the channel would be found before the
    // message was sent.
    const text = `Message number ${run}.`;
    await here.getByRole('form', { name: 'Message #long' }).getByRole('textbox').fill(text);
    // One click is timed at two pages. The times come in the order of the pages, first the
    // sender's, then the colleague's.
    const [own = 0, theirs = 0] = await timeFrom(here, 'form button[type="submit"]', text, [here, there]);
    times.own.push(own);
    times.theirs.push(theirs);
    await here.waitForTimeout(200);
  }
  await there.context().close();
  await here.context().close();
  return times;
}

/** From the press on a quick reaction until it stands under the message. */
async function reacting(): Promise<number[]> {
  const page = await open(ann, long);
  const times: number[] = [];
  // The order has to be that of the quick reactions in the page, as the button is found by its
  // place alone. CSS counts from 1, so place 0 becomes the first child.
  for (const [place, emoji] of ['👍', '\u2764\uFE0F', '😂', '🔥', '🙏'].entries()) {
    await page.getByRole('log').locator('li[id]').last().hover();
    await page.getByRole('button', { name: 'Add a reaction' }).click();
    const button = `[popover] [role="group"] > :nth-child(${place + 1})`;
    // The emoji followed by its count. Each round takes another emoji, so the awaited count is 1
    // each time.
    times.push(...(await timeFrom(page, button, `${emoji}1`)));
    await page.waitForTimeout(200);
  }
  await page.context().close();
  return times;
}

/** Loads the whole channel and scrolls through it and back, fast and slowly. Answers the longest frame of each run. */
async function scrolling(): Promise<{ rows: number; frames: number[] }> {
  const page = await open(ann, long);
  const rows = page.getByRole('log').locator('li[id]');
  const more = page.getByRole('button', { name: 'Show earlier messages' });
  // isVisible() answers at once without waiting. Without this line the loop could end before the
  // button has appeared, and only the newest messages would be scrolled.
  await more.waitFor();
  while (await more.isVisible()) {
    const before = await rows.count();
    // Sends the event directly, without Playwright scrolling to the button or waiting for it to
    // hold still.
    await more.dispatchEvent('click');
    // Waits until rows have been added, or the next round would click again before the earlier
    // messages are there. `before` is handed over because the function runs in the page.
    await page.waitForFunction((before) => document.querySelectorAll('li[id]').length > before, before);
  }
  await page.waitForTimeout(2000);
  const frames = await page.evaluate(async () => {
    // The scrolling element is two levels above the log. This has to follow the page's markup: if
    // nothing were found, scrollBy() would be skipped silently and resting frames would be timed.
    const scroller = document.querySelector('[role="log"]')?.parentElement?.parentElement;
    const runs: number[] = [];
    for (let run = 0; run < 3; run += 1) {
      let [longest, last] = [0, 0];
      // 250 frames for each step: 250,000 pixels up and down again at 1000 a frame, then 30,000 up
      // and down at 120.
      for (const step of [-1000, 1000, -120, 120]) {
        for (let frame = 0; frame < 250; frame += 1) {
          const now = await new Promise<number>((resolve) => requestAnimationFrame(resolve));
          // A frame lasts from one callback to the next. The first callback of a run has none
          // before it, so `last` is still 0 and nothing is counted.
          if (last) longest = Math.max(longest, now - last);
          last = now;
          scroller?.scrollBy({ top: step, behavior: 'instant' });
        }
      }
      runs.push(longest);
    }
    return runs;
  });
  const count = await rows.count();
  await page.context().close();
  return { rows: count, frames };
}

/** In MB, without what the next cleaning takes away. */
async function memoryOf(page: Page): Promise<number> {
  const devTools = await page.context().newCDPSession(page);
  await devTools.send('HeapProfiler.collectGarbage');
  const { usedSize } = await devTools.send('Runtime.getHeapUsage');
  // The page lives on and is measured twice, so the session is given back each time.
  await devTools.detach();
  return usedSize / 1024 / 1024;
}

async function memoryAfterSwitches(page: Page): Promise<[first: number, last: number]> {
  const memory: number[] = [];
  for (let count = 0; count <= SWITCHES; count += 1) {
    // Measured before the switch of the same round: at 50, the rounds 0 to 49 have made exactly 50
    // switches. The round for 500 makes one more, which no longer counts.
    if (count === CHANNELS || count === SWITCHES) memory.push(await memoryOf(page));
    await switchTo(page, count % CHANNELS);
  }
  return memory as [number, number];
}

const best = (times: readonly number[]) => `${Math.min(...times).toFixed(0)} ms`;
/**
 * Kept open for the slow switches and later for the memory; the measurements in between open and
 * close pages of their own.
 */
const page = await open(ann, channels[0] ?? '');
const switches = await slowSwitches(page);
console.log(`${best(switches)} until another conversation shows, on a slow computer (at most 100 ms)`);
const { own, theirs } = await sending();
console.log(
  `${best(own)} until one's own message shows (a frame, 17 ms), ${best(theirs)} at a colleague's (at most 150 ms)`,
);
console.log(`${best(await reacting())} until one's own reaction shows (a frame, 17 ms)`);
/**
 * Compared as a ratio: 40 MB first and 50 MB last would be told as 25 % more.
 */
const [first, last] = await memoryAfterSwitches(page);
console.log(
  `${first.toFixed(1)} MB after ${CHANNELS} switches, ${last.toFixed(1)} MB after ${SWITCHES}: ${((last / first - 1) * 100).toFixed(0)} % more (at most 30 %)`,
);
/**
 * The long channel has also received the 15 messages from sending() by now, so more than LONG rows
 * can be told.
 */
const { rows, frames } = await scrolling();
// Each run gives its longest frame, and the lowest of these three is told. A single disturbance
// from outside therefore does not decide the result.
console.log(`${best(frames)} for the longest frame while ${rows} messages scroll (at most 50 ms)`);

await browser.close();
// The server has to stop before its directory is deleted.
await server.stop();
rmSync(data, { recursive: true, force: true });
process.exit();
