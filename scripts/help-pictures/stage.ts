/** The running app with its demo data, and the people in it, for those who take pictures. */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Browser, type BrowserContextOptions, chromium, type Page } from '@playwright/test';
import { startSession } from '#server/core/accounts.ts';
import { closeDatabase, get, openDatabase, run, sql, write } from '#server/core/database.ts';
import { SESSION_COOKIE } from '#server/core/routes.ts';
import type { HelpLanguage } from '#server/domains/help/languages.ts';
import { domains } from '#server/domains/index.ts';
import { withDevices } from '../../tests/support/calls/devices.ts';
import { startServer } from '../../tests/support/server.ts';
import { wordsOf } from '../../tests/support/words.ts';

const LOCALES = { en: 'en-GB', de: 'de-DE', ar: 'ar-AE' } as const;

export type Stage = {
  browser: Browser;
  language: HelpLanguage;
  /** What the pages show there for an English text. */
  say: (key: string, values?: Record<string, string>) => string;
  /** A page of the person with this name, in their first organization. */
  pageOf: (name: string, screen: BrowserContextOptions) => Promise<Page>;
  /** Where a ticket stands, by its subject. */
  ticket: (subject: string) => string;
  conversation: (title: string) => string;
  end: () => Promise<void>;
};

/** Everybody there speaks `language`. */
export async function openStage(language: HelpLanguage): Promise<Stage> {
  const data = mkdtempSync(join(tmpdir(), 'varno-pictures-'));
  const server = await startServer(data, {
    // As on a server in use: e-mail can be forwarded here.
    VARNO_CHANNEL_MAIL_DOMAIN: 'in.halvo.example',
  });
  openDatabase(join(data, 'varno.db'), domains);
  write(() => run(sql`update users set language = ${language}`));
  const browser = await chromium.launch(withDevices.launchOptions);
  const idOf = (row: { id: string } | undefined, what: string) => {
    if (!row) throw new Error(`The demo data has no ${what}.`);
    return row.id;
  };
  return {
    browser,
    language,
    say: wordsOf(language),
    pageOf: async (name, screen) => {
      const person = get<{ userId: string; organizationId: string }>(
        sql`select userId, organizationId from memberships join users on users.id = userId
            where displayName = ${name} order by memberships.rowid`,
      );
      if (!person) throw new Error(`Nobody is called ${name}.`);
      const context = await browser.newContext({
        baseURL: server.address,
        locale: LOCALES[language],
        timezoneId: 'Europe/London',
        ...screen,
      });
      const value = startSession(person.userId, person.organizationId);
      await context.addCookies([{ name: SESSION_COOKIE, value, url: server.address }]);
      context.setDefaultTimeout(60_000);
      // Nor does that one tell that it keeps its e-mail.
      await context.route('**/api/health', (route) => route.fulfill({ json: {} }));
      return context.newPage();
    },
    ticket: (subject) =>
      `/app/tickets/${idOf(get(sql`select id from tickets where subject = ${subject}`), `ticket “${subject}”`)}`,
    conversation: (title) =>
      `/app/chat/${idOf(get(sql`select id from conversations where name = ${title}`), `channel ${title}`)}`,
    end: async () => {
      await browser.close();
      closeDatabase();
      await server.stop();
      rmSync(data, { recursive: true, force: true });
    },
  };
}

/** Fonts and pictures are there, and nothing moves any more. */
export async function settled(page: Page): Promise<void> {
  await page.waitForLoadState('networkidle').catch(() => {});
  await page.evaluate(async () => {
    await document.fonts.ready;
    const moving = document
      .getAnimations()
      .filter(({ effect }) => effect?.getTiming().iterations !== Number.POSITIVE_INFINITY);
    await Promise.allSettled(moving.map(({ finished }) => finished));
  });
}
