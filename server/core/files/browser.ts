/** The browser that this computer has, for what only a browser can do: printing, and listening in calls. */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { hasProgram } from './programs.ts';

const BROWSERS = [
  'chromium',
  'chromium-browser',
  'google-chrome',
  'google-chrome-stable',
  'chrome',
  'msedge',
];

/** Its name, if there is one. */
export async function findBrowser(): Promise<string | undefined> {
  const found = await Promise.all(BROWSERS.map(hasProgram));
  return BROWSERS.find((_, place) => found[place]);
}

/** What it is always started with. */
export const BROWSER_PARAMETERS: readonly string[] = [
  '--headless',
  '--disable-gpu',
  '--disable-dev-shm-usage',
  // Each process that it starts beside itself costs more than the work.
  '--in-process-gpu',
  '--enable-features=NetworkServiceInProcess2',
  '--disable-extensions',
  '--disable-background-networking',
  '--no-first-run',
  // Its own walls do not stand for the computer's administrator.
  ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
];

/** Gives it a folder of its own, with room for its profile. */
export async function withBrowserFolder<Result>(work: (folder: string) => Promise<Result>): Promise<Result> {
  const folder = await mkdtemp(join(tmpdir(), 'varno-browser-'));
  try {
    return await work(folder);
  } finally {
    // It may be writing its last words there.
    await rm(folder, { recursive: true, force: true, maxRetries: 5, retryDelay: 100 });
  }
}
