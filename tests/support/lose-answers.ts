import type { Page } from '@playwright/test';

/** The server gets what the page sends there, and its answers are lost on their way: all of them, or the first ones. */
export async function loseAnswers(page: Page, address: string, first?: { times: number }): Promise<void> {
  await page.route(
    address,
    async (route) => {
      await route.fetch();
      await route.abort();
    },
    first,
  );
}
