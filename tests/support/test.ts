/**
 * What browser tests start from: a server for each worker, and for each test a new organization with the people
 * it asks for. Records are written straight into the server's database, with the server's own functions.
 */
import { cpSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import {
  type APIRequestContext,
  type Browser,
  type BrowserContext,
  test as base,
  type Page,
} from '@playwright/test';
import { closeDatabase, openDatabase } from '#server/core/database.ts';
import { SESSION_COOKIE } from '#server/core/routes.ts';
import { settings } from '#server/core/settings.ts';
import { makeOrganization, makePerson } from '#server/core/testing.ts';
import { domains } from '#server/domains/index.ts';
import type { MemberRole } from '#shared/vocabulary/membership.ts';
import { numberTexts } from './every-language/look.ts';
import { SEEDED } from './seed.ts';
import { startServer, type TestServer } from './server.ts';

export { expect } from '@playwright/test';

/** A person with a browser of their own. */
export type Colleague = {
  name: string;
  membershipId: string;
  organizationId: string;
  page: Page;
  /** Requests as this person, without the page. */
  api: APIRequestContext;
};

export type Team = { join: (name: string, role?: MemberRole | 'guest') => Promise<Colleague> };

export const test = base.extend<
  { team: Team },
  {
    server: TestServer;
    /** Environment variables, as somebody would set them. */
    serverSettings: NodeJS.ProcessEnv;
  }
>({
  serverSettings: [{}, { scope: 'worker', option: true }],
  server: [
    async ({ serverSettings }, use) => {
      const data = mkdtempSync(join(tmpdir(), 'varno-test-'));
      cpSync(SEEDED, data, { recursive: true });
      settings.secretKey = 'key of the tests';
      const server = await startServer(data, {
        ...serverSettings,
        VARNO_SECRET_KEY: settings.secretKey,
      });
      openDatabase(join(data, 'varno.db'), domains);
      await use(server);
      closeDatabase();
      await server.stop();
      rmSync(data, { recursive: true, force: true });
    },
    // On a busy machine a start takes its time, and none of it belongs to the first test.
    { scope: 'worker', timeout: 300_000 },
  ],
  browser: [
    async ({ browser }, use) => {
      numberTexts(browser);
      await use(browser);
    },
    { scope: 'worker' },
  ],
  baseURL: ({ server }, use) => use(server.address),
  team: async ({ browser, server }, use) => {
    const organizationId = makeOrganization();
    const contexts: BrowserContext[] = [];
    await use({
      join: async (name, role = 'staff') => {
        const colleague = await joinTeam(browser, server, organizationId, name, role);
        contexts.push(colleague.page.context());
        return colleague;
      },
    });
    // Left open, their pages would go on asking the server while the next tests run.
    await Promise.all(contexts.map((context) => context.close()));
    server.resetClock();
  },
});

async function joinTeam(
  browser: Browser,
  { address }: TestServer,
  organizationId: string,
  name: string,
  role: MemberRole | 'guest',
): Promise<Colleague> {
  const { membershipId, token } = makePerson(organizationId, name, role);
  const context = await browser.newContext({
    baseURL: address,
    extraHTTPHeaders: { 'x-ketto-request': '1' },
  });
  await context.addCookies([{ name: SESSION_COOKIE, value: token, url: address }]);
  return { name, membershipId, organizationId, page: await context.newPage(), api: context.request };
}
