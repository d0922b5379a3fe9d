/**
 * What talking costs. While ten people send two minutes of speech at once, the server keeps nobody waiting for more than 20 ms
 * (99 of 100 times). After two minutes of dictation into a text of 20,000 characters, with a word to put right on offer, each
 * letter shows within one frame (17 ms), half of them at least. The best of several runs counts. Needs ffmpeg and built pages.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium } from '@playwright/test';
import { closeDatabase, openDatabase } from '#server/core/database.ts';
import { SESSION_COOKIE } from '#server/core/routes.ts';
import { makeOrganization, makePerson, type TestPerson } from '#server/core/testing.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { domains } from '#server/domains/index.ts';
import { startSpeechServer } from '#server/outside/speech/speech-server.ts';
import { withDevices } from '../tests/support/calls/devices.ts';
import { startServer } from '../tests/support/server.ts';
import { monitoring, sinceLast } from '../tests/support/server-monitor.ts';

const RUNS = 3;
const SPEAKERS = 10;
const WORDS = 300;
/**
 * The sentence has 17 characters and `repeat` drops the fraction, so 1,058 of them give 17,986
 * characters. The 300 dictated words add about 2,300 and bring the text to some 20,000.
 */
const LENGTH = 18_000;
const LETTERS = 40;

const speech = await startSpeechServer(500);
const data = mkdtempSync(join(tmpdir(), 'varno-bench-'));
/**
 * The speech server has to run first, because its address is handed over in the environment when
 * this server starts.
 */
const server = await startServer(data, { ...monitoring, VARNO_SPEECH_URL: speech.address });
openDatabase(join(data, 'varno.db'), domains);
const organizationId = makeOrganization();
const people = Array.from({ length: SPEAKERS }, (_, number) =>
  makePerson(organizationId, `Person ${number}`, 'owner'),
);
const [ann] = people as [TestPerson];
const channel = makeConversation(people, { name: 'yard' });
closeDatabase();

/**
 * The 120 seconds in the header go with every request and have to match the duration of the
 * recording below.
 */
const ask = ({ token }: TestPerson, method: string, path: string, type: string, body: BodyInit) =>
  fetch(`${server.address}/api/v1${path}`, {
    method,
    headers: {
      authorization: `Bearer ${token}`,
      'x-ketto-request': '1',
      'x-audio-seconds': '120',
      'content-type': type,
    },
    body,
  });
await ask(ann, 'PATCH', '/voice', 'application/json', '{"enabled":true}');

const noise = '-v error -f lavfi -i anoisesrc=duration=120:amplitude=0.3 -c:a libopus -b:a 96k -f webm -';
/**
 * Splitting at spaces means that no argument may contain one. The last '-' sends the sound to the
 * standard output, which is returned here. Two minutes at 96 kbit/s are about 1.4 MB, more than
 * Node's default buffer of 1 MiB, hence the larger limit.
 */
const recording = new Uint8Array(execFileSync('ffmpeg', noise.split(' '), { maxBuffer: 2 ** 24 }));
let least = Number.POSITIVE_INFINITY;
for (let run = 0; run < RUNS; run += 1) {
  // Starts a fresh measurement, so each run is judged by itself.
  await sinceLast();
  const answers = await Promise.all(
    people.map((one) => ask(one, 'POST', '/voice/transcribe', 'audio/webm', recording)),
  );
  // A refused recording costs the server less, so the run would look better than it is.
  if (answers.some(({ ok }) => !ok)) throw new Error('Some of them were not written down.');
  least = Math.min(least, (await sinceLast()).delay.most);
}
console.log(
  `${least.toFixed(1)} ms others wait while ${SPEAKERS} people's speech is written down (at most 20 ms)`,
);

speech.hear(Array.from({ length: WORDS }, (_, number) => `word${number}`).join(' '));
const browser = await chromium.launch(withDevices.launchOptions);
const context = await browser.newContext({ baseURL: server.address });
// The cookie signs Ann in without a login page, so it has to be there before the first page loads.
await context.addCookies([{ name: SESSION_COOKIE, value: ann.token, url: server.address }]);
const page = await context.newPage();
await page.goto(`/app/chat/${channel}`);
const box = page.getByRole('textbox', { name: 'Message #yard' });
await box.fill('The van is here. '.repeat(LENGTH / 17));
await page.getByRole('button', { name: 'Talk instead of typing' }).click();
await page.waitForTimeout(1500);
await page.getByRole('button', { name: 'Stop and write down what you said' }).click();
// Playwright waits for the button to appear, so this also waits until the dictation has been
// written down.
await page.getByRole('button', { name: 'Fix a word' }).click();
// The last click was on a button; the keys below go to whatever has the focus, so the text box
// needs it back.
await box.click();
await page.waitForTimeout(2000);
await page.evaluate(() => {
  const times: number[] = [];
  // Kept on `window`, as that is the only way for the later `evaluate` to reach the same list.
  Object.assign(window, { times });
  // An event's `timeStamp` runs on the same clock as `performance.now()`, so the difference also
  // holds the time the key waited before any handler ran.
  const follow = ({ timeStamp }: Event) =>
    // The next task begins once the frame has been drawn.
    requestAnimationFrame(() => setTimeout(() => times.push(performance.now() - timeStamp)));
  // In the capture phase the document hears the key first, even if something further down stops
  // the event.
  document.addEventListener('keydown', follow, { capture: true });
});
for (let letter = 0; letter < LETTERS; letter += 1) {
  await page.keyboard.press('a');
  // More than three frames at 60 Hz, so that one letter is normally drawn before the next is
  // typed.
  await page.waitForTimeout(60);
}
const times = await page.evaluate(() => (window as unknown as { times: number[] }).times);
/**
 * Of 40 times the twenty-first smallest. If nothing was recorded it is NaN, which cannot be taken
 * for a quick result as 0 could.
 */
const half = times.toSorted((a, b) => a - b)[times.length >> 1] ?? Number.NaN;
console.log(`${half.toFixed(0)} ms until a letter shows after two minutes of dictation (at most 17 ms)`);

// Closed in the reverse order of their start, so that nothing loses a server it still uses; the
// folder goes last.
await browser.close();
await server.stop();
await speech.stop();
rmSync(data, { recursive: true, force: true });
process.exit();
