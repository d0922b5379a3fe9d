import { AxeBuilder } from '@axe-core/playwright';
import { expect, type Page } from '@playwright/test';

/** Checks that everyone can use and read what the page shows now. */
export async function expectAccessible(page: Page): Promise<void> {
  const check = new AxeBuilder({ page }).options({ resultTypes: ['violations'] });
  // What several frames say is put together on a further page, which takes as long again.
  if (page.frames().length === 1) check.setLegacyMode();
  const { violations } = await check.analyze();
  const faults = violations.map(({ id, nodes }) => [
    id,
    nodes.map(({ html, failureSummary }) => `${html}\n${failureSummary}`),
  ]);
  expect(faults).toEqual([]);
}
