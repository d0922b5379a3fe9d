/** What tests of Sibbo start from. */
import type { Page } from '@playwright/test';
import { type AiEngine, startAiEngine } from '#server/outside/ai-engine/ai-engine.ts';
import type { Ticket } from '#shared/records/tickets.ts';
import { ownServer } from './own-server.ts';
import { test as base, type Colleague } from './test.ts';

/** A server with an engine that the test teaches what to answer. */
export const test = base.extend<{
  engine: AiEngine;
  openFor: (person: Colleague, model?: string, more?: NodeJS.ProcessEnv) => Promise<Page>;
}>({
  engine: async ({}, use) => {
    const engine = await startAiEngine({ slowMs: 3000 });
    await use(engine);
    await engine.stop();
  },
  // Builds on `engine`, so Playwright ends these servers before it stops the engine that they talk
  // to.
  openFor: async ({ browser, server, engine }, use) => {
    const servers: Awaited<ReturnType<typeof ownServer>>[] = [];
    // Each call copies the shared server's data as it is at that moment, so two calls in one test
    // give two separate servers.
    await use(async (person, model = 'right', more = {}) => {
      const own = await ownServer(server, browser, [person], {
        VARNO_AI_URL: engine.address,
        VARNO_AI_MODEL: model,
        ...more,
      });
      servers.push(own);
      return own.pages[0];
    });
    for (const own of servers) await own.end();
  },
});

/**
 * Call it before `openFor`: `api` belongs to the person's first page and asks the shared server,
 * and a copy taken earlier lacks the change.
 */
export async function allowSibbo({ api }: Colleague): Promise<void> {
  await api.patch('/api/v1/ketto-ai', { data: { enabled: true } });
  await api.put('/api/v1/ketto-ai/consent', { data: { agree: true } });
}

export const sheet = (page: Page) => page.getByRole('dialog', { name: 'Sibbo', exact: true });
/**
 * Returns once Enter is pressed; the test itself has to wait for the answer.
 */
export const ask = async (page: Page, words: string) => {
  await sheet(page).getByRole('textbox', { name: 'Ask Sibbo anything' }).fill(words);
  await page.keyboard.press('Enter');
};
export const button = (page: Page, name: string) => sheet(page).getByRole('button', { name, exact: true });
/**
 * Asks with the page's own cookies and address, so a page from `openFor` reads its own server,
 * where `person.api` would read the shared one.
 */
export const readTicket = async (page: Page, id: string) =>
  (await (await page.request.get(`/api/v1/tickets/${id}`)).json()) as Ticket;
