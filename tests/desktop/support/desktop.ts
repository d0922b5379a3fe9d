/**
 * Starts the desktop app for a test: on the test's server, without a display, with folders of its own. What a
 * person does in the app's pages is done through `page`, what they do around them through `system`.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { type Browser, chromium, type Page } from '@playwright/test';
import type { Answered, Asked, Surface } from '../../../desktop-runtime/test-surface.ts';
import { test as base } from '../../support/test.ts';

export { expect } from '@playwright/test';

type DesktopOptions = {
  /** What follows the script on the command line. */
  args?: string[];
  /** Settings as a person would make them: `LANGUAGE`, `VARNO_…`. */
  env?: NodeJS.ProcessEnv;
  /** What the app takes its system for; what the machine is otherwise. */
  platform?: 'win32' | 'darwin';
  /** A keyring like that of a desktop, without which the app keeps no secrets. */
  keyring?: boolean;
};

/** The functions of `desktop-runtime/test-surface.ts`, each of which now answers later. */
type System = {
  [Name in keyof Surface]: (
    ...args: Parameters<Surface[Name]>
  ) => Promise<Awaited<ReturnType<Surface[Name]>>>;
};

export type Desktop = {
  system: System;
  /** The page whose path begins like this, as soon as it is there. */
  page: (path?: string) => Promise<Page>;
  /** Starts the app a second time, as a click on one of its links does, and waits until that start has ended. */
  startAgain: (...args: string[]) => Promise<void>;
  /** Where the app keeps its files. */
  userData: string;
  /** Resolves with the exit code once the app has ended. */
  ended: Promise<number | null>;
};

type Fixtures = {
  /** The script of the main process. */
  main: string;
  startDesktop: (options?: DesktopOptions) => Promise<Desktop>;
};

export const test = base.extend<Fixtures>({
  main: ['dist/desktop/main.js', { option: true }],
  startDesktop: async ({ server, main }, use, testInfo) => {
    // Each start is a whole program's, and a busy machine takes its time over that.
    testInfo.slow();
    const running: ReturnType<typeof start>[] = [];
    await use(async (options = {}) => {
      const started = start(main, { ...options, env: { VARNO_URL: server.address, ...options.env } });
      running.push(started);
      return started.desktop;
    });
    if (testInfo.status !== testInfo.expectedStatus) {
      const pictures = (await Promise.all(running.map(({ photograph }) => photograph()))).flat();
      for (const body of pictures) await testInfo.attach('desktop app', { body, contentType: 'image/png' });
    }
    await Promise.all(running.map(({ stop }) => stop()));
  },
});

function start(main: string, { args = [], env, platform, keyring }: DesktopOptions) {
  const userData = mkdtempSync(join(tmpdir(), 'varno-desktop-'));
  const settings = {
    ...process.env,
    HOME: userData,
    XDG_CONFIG_HOME: userData,
    VARNO_DESKTOP_USER_DATA: userData,
    DESKTOP_RUNTIME_PLATFORM: platform,
    ...(keyring && { PATH: `${import.meta.dirname}/keyring:${process.env.PATH}` }),
    ...env,
  };
  const run = (given: string[]) =>
    spawn('desktop-runtime/electron', [main, '--headless', '--remote-debugging-port=0', ...given], {
      env: settings,
      stdio: ['ignore', 'inherit', 'pipe', 'ipc'],
    });
  const child = run(args);
  const ended = once(child, 'exit').then(([code]) => code as number | null);
  const address = debuggingAddress(child);
  const system = askOver(child);
  let browser: Promise<Browser> | undefined;

  const desktop: Desktop = {
    system,
    userData,
    ended,
    page: async (path = '/') => {
      browser ??= address.then((found) => chromium.connectOverCDP(found, { noDefaults: true }));
      const shows = (page: Page) => new URL(page.url()).pathname.startsWith(path);
      // Not an event to wait for: a page may be there already, on its way to this address.
      while (child.exitCode === null) {
        const found = (await browser).contexts()[0]?.pages().find(shows);
        if (found) {
          await found.waitForLoadState('domcontentloaded');
          return found;
        }
        await setTimeout(50);
      }
      throw new Error('The app has ended.');
    },
    startAgain: async (...more) => {
      await once(run(more), 'exit');
    },
  };
  /** What its pages show. */
  const photograph = async () => {
    const pages = (await browser?.catch(() => undefined))?.contexts()[0]?.pages() ?? [];
    const pictures = pages.map((page) => page.screenshot({ timeout: 5000 }).catch(() => undefined));
    return (await Promise.all(pictures)).filter((picture) => picture !== undefined);
  };
  const stop = async () => {
    if (child.exitCode === null) system.exit().catch(() => {});
    await ended;
    rmSync(userData, { recursive: true, force: true });
  };
  return { desktop, photograph, stop };
}

/** The app prints it like every program of its kind; the rest of what it prints is for the reader. */
function debuggingAddress({ stderr }: ChildProcess): Promise<string> {
  const address = new Promise<string>((resolve, reject) => {
    stderr?.setEncoding('utf8').on('data', (text: string) => {
      const [line = '', found] = /^DevTools listening on (\S+)\n/m.exec(text) ?? [];
      if (found) resolve(found);
      process.stderr.write(text.replace(line, ''));
    });
    stderr?.on('end', () => reject(new Error('The app ended before it had a page.')));
  });
  address.catch(() => {});
  return address;
}

function askOver(child: ChildProcess): System {
  const waiting = new Map<number, (answer: Omit<Answered, 'id'>) => void>();
  let lastId = 0;
  child.on('message', ({ id, ...answer }: Answered) => {
    waiting.get(id)?.(answer);
    waiting.delete(id);
  });
  child.once('exit', () => {
    for (const answer of waiting.values()) answer({ error: 'The app has ended.' });
  });
  const ask = (name: keyof Surface, args: unknown[]) =>
    new Promise((resolve, reject) => {
      lastId += 1;
      waiting.set(lastId, ({ value, error }) => {
        if (error === undefined) resolve(value);
        else reject(new Error(error));
      });
      child.send({ id: lastId, ask: name, args } satisfies Asked);
    });
  return new Proxy({} as System, {
    get:
      (_, name: keyof Surface) =>
      (...args: unknown[]) =>
        ask(name, args),
  });
}
