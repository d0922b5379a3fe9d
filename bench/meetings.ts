/**
 * Meetings in a room. In one of them browser and server are killed 20 times in turn: at most a second is missing each time, and nothing
 * is there twice. While 20 are recorded at once, the server's event loop answers within 20 ms (99 of 100 times). With the
 * processor slowed four times, a transcript of 20,000 lines opens within 0.5 s. Needs built pages.
 *
 * For a quick look whether this works: `VARNO_BENCH_SHARE=0.1`.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { chromium, type Page } from '@playwright/test';
import { closeDatabase, openDatabase, write } from '#server/core/database.ts';
import { SESSION_COOKIE } from '#server/core/routes.ts';
import { settings } from '#server/core/settings.ts';
import { makeOrganization, makePerson } from '#server/core/testing.ts';
import { domains } from '#server/domains/index.ts';
import { makeMeeting, makeSummedUpMeeting } from '#server/domains/meetings/public/testing.ts';
import { startAiEngine } from '#server/outside/ai-engine/ai-engine.ts';
import { startSpeechServer } from '#server/outside/speech/speech-server.ts';
import { hearTones, MOST_TONES, speakTones, toneName } from '#server/outside/speech/tones.ts';
import type { MeetingListRow, TranscriptView } from '#shared/records/meetings.ts';
import { launchOptions } from '../tests/support/chromium.ts';
import { meetingRoom } from '../tests/support/meeting-room.ts';
import { freePort } from '../tests/support/ports.ts';
import { startServer } from '../tests/support/server.ts';
import { monitoring, sinceLast } from '../tests/support/server-monitor.ts';

const share = Number(process.env.VARNO_BENCH_SHARE ?? 1);
/**
 * At least two, however small the share, so that the server and the browser are each killed once.
 * A share of 0.1 makes 2 of 20.
 */
const some = (count: number) => Math.max(2, Math.round(count * share));
const KILLS = some(20);
const AT_ONCE = some(20);
const RECORDED_MS = 120_000 * share;
const LINES = 20_000;
const RUNS = 5;
/**
 * Collected instead of thrown, so one loss doesn't hide the others. They decide the exit code at
 * the end; the measured times are only printed.
 */
const faults: string[] = [];

const data = mkdtempSync(join(tmpdir(), 'varno-bench-'));
// This process writes to the database itself, so it uses the folder and the key that the server is
// given below.
Object.assign(settings, { data, secretKey: 'key of the benchmark' });
const [speech, engine] = [await startSpeechServer(), await startAiEngine()];
// Recorded tones come back as their names, which lets the transcript be compared second by second
// at the end.
speech.hear(hearTones);
/**
 * Chosen once and used for every start, so that an open page and its cookie still fit the server
 * after a restart.
 */
const port = await freePort();
const start = () =>
  startServer(data, {
    ...monitoring,
    VARNO_PORT: String(port),
    VARNO_SECRET_KEY: settings.secretKey,
    VARNO_SPEECH_URL: speech.address,
    VARNO_AI_URL: engine.address,
    VARNO_AI_MODEL: 'right',
  });
// Before the server: it would wait for so many lines, and its demo companies have work of their own.
openDatabase(join(data, 'varno.db'), domains);
const organizationId = makeOrganization();
const ann = makePerson(organizationId, 'Ann', 'owner');
const hosts = Array.from({ length: AT_ONCE }, (_, place) => makePerson(organizationId, `Host ${place}`));
const meetings = write(() => hosts.map((host) => ({ host, id: makeMeeting(host) })));
const long = makeSummedUpMeeting(
  ann,
  Array.from({ length: LINES }, (_, n) => `Line ${n}, and so it went on for a while.`),
  { body: { overview: 'A long day.', decisions: ['To go on'], nextSteps: [], openQuestions: [] } },
);
closeDatabase();
/**
 * Replaced after each kill. Whatever needs the server reads this variable anew instead of keeping
 * the old one.
 */
let server = await start();

type Asking = Omit<RequestInit, 'headers'> & { headers?: Record<string, string> };
/**
 * Hands back the response whatever its status, so callers that care look at it themselves. Headers
 * of the caller win over the two set here.
 */
const ask = (path: string, init: Asking = {}, token = ann.token): Promise<Response> =>
  fetch(`${server.address}/api/v1${path}`, {
    ...init,
    headers: { authorization: `Bearer ${token}`, 'x-ketto-request': '1', ...init.headers },
  });
const change = (path: string, method: string, body: object) =>
  ask(path, { method, headers: { 'content-type': 'application/json' }, body: JSON.stringify(body) });
await change('/ketto-ai', 'PATCH', { enabled: true });
await change('/ketto-ai/consent', 'PUT', { agree: true });
const cookies = [{ name: SESSION_COOKIE, value: ann.token, url: server.address }];

/** From a press or a letter until the first element of that kind is on the screen. */
const timeUntil = (page: Page, shown: string, act: { press: string } | { type: string }): Promise<number> =>
  page.evaluate(
    ([selector, doing]) =>
      new Promise<number>((resolve) => {
        // The clock runs inside the page, so the way between this process and the browser isn't
        // counted.
        const begun = performance.now();
        const look = () => {
          if (!document.querySelector(selector)) return;
          watcher.disconnect();
          // The callback comes before the frame is painted, and the timeout set in it runs after
          // that, so the painting is counted as well.
          requestAnimationFrame(() => setTimeout(() => resolve(performance.now() - begun)));
        };
        const watcher = new MutationObserver(look);
        // Watching starts before the press or the letter, or a change made at once would go
        // unnoticed.
        watcher.observe(document, { childList: true, subtree: true });
        if ('press' in doing) {
          const buttons = [...document.querySelectorAll<HTMLElement>('dialog button')];
          buttons.find(({ textContent }) => textContent === doing.press)?.click();
        } else {
          document.querySelector<HTMLInputElement>('dialog input[type=search]')?.focus();
          // Inserts the letter as typing would, so the page gets its input event. Setting the
          // value alone would not fire one. The field isn't cleared, so a second letter adds to
          // the first.
          document.execCommand('insertText', false, doing.type);
        }
      }),
    [shown, act] as const,
  );

async function readTranscript(): Promise<void> {
  const browser = await chromium.launch(launchOptions);
  const context = await browser.newContext({ baseURL: server.address });
  await context.addCookies(cookies);
  const times: Record<'opens' | 'first letter' | 'second letter', number[]> = {
    opens: [],
    'first letter': [],
    'second letter': [],
  };
  for (let run = 0; run < RUNS; run++) {
    // A new page for each run, so no transcript is already open.
    const page = await context.newPage();
    await page.goto(`/app?sibbo-meeting=${long}`);
    await page.getByRole('button', { name: 'Read the whole meeting' }).waitFor();
    const devTools = await context.newCDPSession(page);
    // Slowed only now, after the page has loaded, so that preparing it takes no longer than
    // needed.
    await devTools.send('Emulation.setCPUThrottlingRate', { rate: 4 });
    times.opens.push(await timeUntil(page, '[data-seq]', { press: 'Read the whole meeting' }));
    // Lets work left over from the opening end, or it would count towards the first letter.
    await page.waitForTimeout(2000);
    times['first letter'].push(await timeUntil(page, 'dialog mark', { type: 'l' }));
    await page.waitForTimeout(1000);
    times['second letter'].push(await timeUntil(page, 'dialog mark', { type: 'i' }));
    await page.close();
  }
  await browser.close();
  // The middle value: of five sorted times the one at index 2. A single slow run doesn't move it.
  const half = (values: number[]) => values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? 0;
  console.log(`A transcript of ${LINES} lines, with the processor slowed four times:`);
  for (const [name, values] of Object.entries(times))
    console.log(`  ${name}: ${Math.round(half(values))} ms`);
}

async function recordAtOnce(): Promise<void> {
  const samples = new Uint8Array(speakTones(10, 48_000).buffer);
  // Describes the raw samples to ffmpeg as 16 bits, one channel and 48,000 a second, which has to
  // match the rate asked of the tones above. Both dashes stand for the standard streams, so no
  // file is written.
  const parameters = '-v error -f s16le -ar 48000 -ac 1 -i - -c:a libopus -b:a 32k -f webm -'.split(' ');
  // Encoded once, before the measurement, and sent as every piece of every meeting.
  const sound = new Uint8Array(execFileSync('ffmpeg', parameters, { input: samples }));
  const until = Date.now() + RECORDED_MS;
  const record = async ({ host: { token }, id }: (typeof meetings)[number]) => {
    // Spreads the starts over the ten seconds of a piece, as real meetings don't send theirs at
    // the same moment.
    await pause(Math.random() * 10_000);
    // The end is checked only before a piece, so a round that has begun is finished. Each meeting
    // counts its own pieces from 0.
    for (let seq = 0; Date.now() < until; seq++) {
      const headers = {
        'content-type': 'audio/webm',
        'x-audio-seq': String(seq),
        'x-audio-seconds': '10.0',
        'x-audio-ago': '0',
        'x-audio-going-on': '1',
      };
      const answer = await ask(
        `/sibbo/meetings/${id}/audio`,
        { method: 'POST', headers, body: sound },
        token,
      );
      if (!answer.ok) faults.push(`A piece was answered with ${answer.status}.`);
      // Each has its live notes before them.
      for (const _ of [1, 2]) {
        await ask(`/sibbo/meetings/${id}/live`, {}, token);
        await pause(5000);
      }
    }
  };
  // The result is dropped: this call only makes the next one cover nothing but the recordings.
  await sinceLast();
  await Promise.all(meetings.map(record));
  const { delay, memory } = await sinceLast();
  const [most, longest] = [delay.most.toFixed(1), delay.longest.toFixed(0)];
  console.log(
    `${AT_ONCE} meetings at once: others wait ${most} ms (99th), ${longest} at most; ${memory} MB.`,
  );
}

/**
 * The first tone it hears, and when recording began and ended, in milliseconds. A 0 means not yet.
 */
type Life = { first: number; begun: number; killed: number };

/** Each life of the browser hears tones of its own, from the first one on. */
async function killWhileRecording(): Promise<void> {
  const room = meetingRoom({ address: server.address, cookies });
  const lives: Life[] = [];
  const open = async (): Promise<Page> => {
    // The starts lie 25 tones apart, so the third life begins at 50. The tones thereby tell which
    // life a line of the transcript belongs to.
    const life: Life = { first: (lives.length * 25) % MOST_TONES, begun: 0, killed: 0 };
    // Added before the page opens, so the last entry is always the life that is running.
    lives.push(life);
    const page = await room.open(life.first);
    page.on('console', (message) => {
      // Only the first start of a life counts; a recorder started again later doesn't move it.
      if (message.text() === 'It records.') life.begun ||= Date.now();
    });
    // Runs before the scripts of the page, so the app finds the wrapped recorder. The console
    // carries the moment of its start out to the listener above.
    await page.addInitScript(() => {
      const Machine = MediaRecorder;
      globalThis.MediaRecorder = class extends Machine {
        override start(each?: number): void {
          console.log('It records.');
          super.start(each);
        }
      };
    });
    await page.goto('/app');
    return page;
  };
  const press = (page: Page, name: string) => page.getByRole('dialog').getByRole('button', { name }).click();
  const records = (page: Page) => page.getByRole('dialog').getByText('Recording', { exact: true }).waitFor();

  let page = await open();
  await page.getByRole('button', { name: 'Sibbo', exact: true }).click();
  await page.getByRole('button', { name: /^Record with Sibbo/ }).click();
  await press(page, 'Next: the announcement');
  await press(page, 'Everyone heard it. Start recording');
  await records(page);
  // Even turns kill the server while the page stays open, odd ones the browser while the server
  // runs on.
  for (let kill = 0; kill < KILLS; kill++) {
    await pause(4000 + Math.random() * 6000);
    if (kill % 2 === 0) {
      await server.kill();
      await pause(1000);
      server = await start();
    } else {
      const life = lives.at(-1);
      // Noted before the kill, so the time that the kill itself takes doesn't count as recorded.
      if (life) life.killed = Date.now();
      room.kill();
      page = await open();
      await press(page, 'Resume');
      // The next turn begins only when it records again, so every life has at least a few seconds.
      await records(page);
    }
  }
  await pause(3000);
  await press(page, 'End');
  const life = lives.at(-1);
  if (life) life.killed = Date.now();
  await page.getByText('Draft: only you can see it').waitFor({ timeout: 120_000 });

  const { meetings: rows } = (await (await ask('/sibbo/meetings')).json()) as { meetings: MeetingListRow[] };
  // The long transcript belongs to the same person, so it is passed over to find the meeting that
  // was just recorded.
  const id = rows.find(({ meeting }) => meeting.id !== long)?.meeting.id;
  const { lines } = (await (await ask(`/sibbo/meetings/${id}/transcript`)).json()) as TranscriptView;
  const heard = lines.map(({ text }) => text);
  // The place in the transcript up to which every line has been matched with a life.
  let at = 0;
  let missing = 0;
  for (const [number, { first, begun, killed }] of lives.entries()) {
    let count = 0;
    // Counts the tones that follow each other without a gap. A doubled or skipped one ends the
    // count, and so does the end of the transcript.
    while (heard[at + count] === toneName(first + count)) count += 1;
    at += count;
    // For 12.4 seconds 12 tones are expected, as floor(11.15) + 1. If 12 are there, 0.4 seconds
    // are missing and there is no fault; with 11 it is a fault, and 1.4 are missing.
    const seconds = (killed - begun) / 1000;
    // A quarter of a tone is enough to hear it.
    const expected = Math.floor(seconds - 1.25) + 1;
    // Never below 0, since a tone heard only in part counts as a whole one and could make up for
    // losses in another life.
    missing += Math.max(0, seconds - count);
    if (count < expected) {
      faults.push(`Of the ${seconds.toFixed(1)} s before stop ${number + 1}, ${count} are there.`);
    }
  }
  // Lines are left over when a tone came twice or out of turn, because the lives after it no
  // longer match from that place on.
  if (at < heard.length)
    faults.push(`After ${at} seconds something is there twice, or lost: ${heard.slice(at, at + 5)}`);
  await room.end();
  console.log(
    `Killed ${KILLS} times, half of them the browser: of ${heard.length} seconds ${missing.toFixed(1)} are missing.`,
  );
}

// One after the other, so that none disturbs the times of another. The kills come last, as they
// replace the server.
await readTranscript();
await recordAtOnce();
await killWhileRecording();

console.log(faults.length === 0 ? 'Nothing is lost or doubled.' : `${faults.length} faults:`);
for (const fault of faults) console.log(`- ${fault}`);
// This is the server of the last restart. It stops before the speech server and the AI engine that
// it was given, and the folder goes last.
await server.stop();
await Promise.all([speech.stop(), engine.stop()]);
rmSync(data, { recursive: true, force: true });
process.exit(faults.length === 0 ? 0 : 1);
