/**
 * How long the desktop app takes from its start to the first screen with data, beside a bare browser on the same
 * page (more than 1.5 times as long is too slow), and how much a download of 100 MiB adds to the memory of its main
 * process (more than 30 MB is too much). Needs `npm run build` and `npm run build:desktop`.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { createServer, type IncomingMessage, request, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium, type Page } from '@playwright/test';
import { closeDatabase, openDatabase } from '#server/core/database.ts';
import { makeOrganization, makePerson } from '#server/core/testing.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { domains } from '#server/domains/index.ts';
import { chromiumPath } from '../tests/support/chromium.ts';
import { startServer } from '../tests/support/server.ts';

const STARTS = 9;
const MIB = 2 ** 20;

const data = mkdtempSync(join(tmpdir(), 'varno-bench-'));
const server = await startServer(data);
openDatabase(join(data, 'varno.db'), domains);
const ann = makePerson(makeOrganization(), 'Ann');
makeConversation([ann], { name: 'Morning news' });
closeDatabase();

/** Stands before the server as if Ann had signed in, for the app and the browser alike. */
const front = createServer((asked, answer) => {
  const size = /^\/api\/v1\/download\/(\d+)$/.exec(asked.url ?? '')?.[1];
  if (size) sendDownload(answer, Number(size));
  else passOn(asked, answer);
}).listen(0, '127.0.0.1');
await once(front, 'listening');
const address = `http://127.0.0.1:${(front.address() as AddressInfo).port}`;

function passOn(asked: IncomingMessage, answer: ServerResponse): void {
  const { url, method, headers } = asked;
  const onward = request(server.address + url, {
    method,
    headers: { ...headers, authorization: `Bearer ${ann.token}` },
  });
  onward.on('response', (given) => {
    answer.writeHead(given.statusCode ?? 500, given.headers);
    given.pipe(answer);
  });
  onward.on('error', () => answer.destroy());
  answer.on('close', () => onward.destroy());
  asked.pipe(onward);
}

function sendDownload(answer: ServerResponse, size: number): void {
  const part = Buffer.alloc(MIB / 16, 'x');
  let left = size / part.length;
  const send = () => {
    while (left > 0) {
      left -= 1;
      if (!answer.write(part)) return;
    }
    answer.end();
  };
  answer.on('drain', send);
  send();
}

type Running = { program: ChildProcess; page: Page; took: number };

/** Starts a program that shows the app, and waits until Ann sees her channel. */
async function start(command: string, args: string[], folder: string): Promise<Running> {
  const before = performance.now();
  const program = spawn(command, args, {
    env: {
      ...process.env,
      HOME: folder,
      XDG_CONFIG_HOME: folder,
      VARNO_DESKTOP_USER_DATA: folder,
      VARNO_URL: address,
    },
    stdio: ['ignore', 'ignore', 'pipe'],
  });
  const endpoint = await new Promise<string>((resolve) => {
    program.stderr?.setEncoding('utf8').on('data', (text: string) => {
      const found = /^DevTools listening on (\S+)$/m.exec(text)?.[1];
      if (found) resolve(found);
    });
  });
  const browser = await chromium.connectOverCDP(endpoint, { noDefaults: true });
  const [context] = browser.contexts();
  const page = context?.pages()[0] ?? (await context?.waitForEvent('page'));
  if (!page) throw new Error('The browser has no page.');
  await page.getByText('Morning news').first().waitFor();
  return { program, page, took: performance.now() - before };
}

const root = process.getuid?.() === 0 ? ['--no-sandbox'] : [];
const programs = {
  browser: (folder: string) =>
    start(
      chromiumPath(),
      [
        ...root,
        '--headless',
        '--no-first-run',
        '--remote-debugging-port=0',
        `--user-data-dir=${folder}`,
        `${address}/app`,
      ],
      folder,
    ),
  desktop: (folder: string) =>
    start('desktop-runtime/electron', ['.', '--headless', '--remote-debugging-port=0'], folder),
};

async function withProgram<Result>(
  name: keyof typeof programs,
  measure: (running: Running) => Result | Promise<Result>,
): Promise<Result> {
  const folder = mkdtempSync(join(tmpdir(), 'varno-bench-'));
  const running = await programs[name](folder);
  const result = await measure(running);
  running.program.kill();
  await once(running.program, 'exit');
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
  return result;
}

/** Whatever else the computer does slows both, so they take turns and the best start of each counts. */
const best = { browser: Number.POSITIVE_INFINITY, desktop: Number.POSITIVE_INFINITY };
for (let round = 0; round < STARTS; round += 1) {
  for (const name of ['browser', 'desktop'] as const) {
    // One after the other, or they would wait for each other.
    best[name] = Math.min(best[name], await withProgram(name, ({ took }) => took));
  }
}
console.log(
  `First screen with data: ${best.desktop.toFixed()} ms, ${(best.desktop / best.browser).toFixed(2)} times a bare browser's ${best.browser.toFixed()} ms`,
);

async function download(page: Page, size: number): Promise<void> {
  const received = await page.evaluate(async (path) => {
    let bytes = 0;
    const count = (part: Uint8Array) => {
      bytes += part.length;
    };
    await (await fetch(path)).body?.pipeTo(new WritableStream({ write: count }));
    return bytes;
  }, `/api/v1/download/${size}`);
  if (received !== size) throw new Error(`Only ${received} bytes arrived.`);
}

const grown = await withProgram('desktop', async ({ program, page }) => {
  const memory = () =>
    Number(/VmRSS:\s+(\d+)/.exec(readFileSync(`/proc/${program.pid}/status`, 'utf8'))?.[1]) / 1000;
  // The first stream brings in what all later ones use too.
  await download(page, 10 * MIB);
  const before = memory();
  let most = before;
  const watch = setInterval(() => {
    most = Math.max(most, memory());
  }, 20);
  await download(page, 100 * MIB);
  clearInterval(watch);
  return most - before;
});
console.log(`A download of 100 MiB adds ${grown.toFixed()} MB to the main process`);

front.closeAllConnections();
front.close();
await server.stop();
rmSync(data, { recursive: true, force: true });
