/**
 * Starts the desktop app for a test: without a display, with folders of its own, on the test's server. What a
 * person does in its pages is done through `page`, what they do with the system around it through `system`.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { type Browser, chromium, type Page } from '@playwright/test';
import { test as base } from '../../support/test.ts';

export { expect } from '@playwright/test';

export type DesktopOptions = {
  /** What follows the script on the command line. */
  args?: string[];
  env?: NodeJS.ProcessEnv;
};

export type Desktop = {
  /** Where the app keeps its files. */
  userData: string;
  /** The page at an address of the app, once it is there: `/app` or the beginning of another path. */
  page: (path?: string) => Promise<Page>;
  /** Starts the app a second time, as a click on a link does, and waits for that start to end. */
  startAgain: (...args: string[]) => Promise<void>;
  /** Resolves with the exit code once the app has ended. */
  ended: Promise<number | null>;
};

const RUNTIME = 'desktop-runtime/electron';

export const test = base.extend<{
  main: string;
  startDesktop: (options?: DesktopOptions) => Promise<Desktop>;
}>({
  main: ['dist/desktop/main.js', { option: true }],
  startDesktop: async ({ server, main }, use) => {
    const stops: (() => Promise<void>)[] = [];
    await use(async (options = {}) => {
      const { desktop, stop } = await start({
        main,
        ...options,
        env: { VARNO_URL: server.address, ...options.env },
      });
      stops.push(stop);
      return desktop;
    });
    await Promise.all(stops.map((stop) => stop()));
  },
});

async function start({ main, args = [], env = {} }: DesktopOptions & { main: string }) {
  const userData = mkdtempSync(join(tmpdir(), 'varno-desktop-'));
  const settings = { ...process.env, XDG_CONFIG_HOME: userData, VARNO_DESKTOP_USER_DATA: userData, ...env };
  const run = (...more: string[]) =>
    spawn(RUNTIME, [main, '--headless', '--remote-debugging-port=0', ...args, ...more], {
      env: settings,
      stdio: ['ignore', 'inherit', 'pipe'],
    });
  const child = run();
  const ended = once(child, 'exit').then(([code]) => code as number | null);
  const address = debuggingAddress(child);
  let browser: Browser | undefined;
  const desktop: Desktop = {
    userData,
    ended,
    page: async (path = '/') => {
      browser ??= await chromium.connectOverCDP(await address, { noDefaults: true });
      const [context] = browser.contexts();
      if (!context) throw new Error('The app has no browser.');
      const shows = (page: Page) => new URL(page.url()).pathname.startsWith(path);
      // Not an event to wait for: a page may be there already, on its way to this address.
      while (!context.pages().some(shows)) await setTimeout(50);
      return context.pages().find(shows) as Page;
    },
    startAgain: async (...more) => {
      await once(run(...more), 'exit');
    },
  };
  const stop = async () => {
    await browser?.close();
    child.kill();
    await ended;
    rmSync(userData, { recursive: true, force: true });
  };
  return { desktop, stop };
}

/** The app prints it like every program of its kind; the rest of what it prints is for the reader. */
function debuggingAddress({ stderr }: ChildProcess): Promise<string> {
  return new Promise((resolve, reject) => {
    stderr?.setEncoding('utf8').on('data', (text: string) => {
      const [line, address] = /^DevTools listening on (\S+)\n/m.exec(text) ?? [];
      if (address) resolve(address);
      const rest = text.replace(line ?? '', '');
      if (rest) process.stderr.write(rest);
    });
    stderr?.on('end', () => reject(new Error('The app ended before it had a page.')));
  });
}
