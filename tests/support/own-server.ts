/*
 * Copies the data of a running test server, starts a second server on the copy and gives each
 * person a page there, signed in with the session they already have. The port stays the same
 * across restarts, so open pages still find the server after `kill` and `start`.
 */
import { cpSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Browser, Page } from '@playwright/test';
import { SESSION_COOKIE } from '#server/core/routes.ts';
import { settings } from '#server/core/settings.ts';
import { freePort } from './ports.ts';
import { startServer, type TestServer } from './server.ts';
import type { Colleague } from './test.ts';

/** A server of the test's own, which can be killed and started anew, and the people's pages there. */
export async function ownServer<const People extends readonly Colleague[]>(
  server: TestServer,
  browser: Browser,
  people: People,
  more: NodeJS.ProcessEnv = {},
) {
  const data = mkdtempSync(join(tmpdir(), 'varno-test-'));
  cpSync(server.data, data, { recursive: true });
  const port = await freePort();
  // The shared server wrote the copied data under this key, so this one gets the same. `more`
  // comes last and wins.
  const start = () =>
    startServer(data, { VARNO_PORT: String(port), VARNO_SECRET_KEY: settings.secretKey, ...more });
  let own = await start();
  const pages = await Promise.all(
    people.map(async ({ page }) => {
      const cookies = await page.context().cookies();
      const value = cookies.find(({ name }) => name === SESSION_COOKIE)?.value ?? '';
      const context = await browser.newContext({ baseURL: own.address });
      await context.addCookies([{ name: SESSION_COOKIE, value, url: own.address }]);
      return context.newPage();
    }),
  );
  return {
    data,
    pages: pages as { [Place in keyof People]: Page },
    // Looks `own` up at each call, so it reaches the server of the latest `start`.
    moveClock: (ms: number) => own.moveClock(ms),
    /** As when the power goes. */
    kill: () => own.kill(),
    start: async () => {
      own = await start();
    },
    // Needs a running server: after `kill`, call `start` first, because `stop` waits for the
    // process to close.
    end: async () => {
      await Promise.all(pages.map((page) => page.context().close()));
      await own.stop();
      rmSync(data, { recursive: true, force: true });
    },
  };
}
