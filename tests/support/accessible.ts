import { AxeBuilder } from '@axe-core/playwright';
import { expect, type Page } from '@playwright/test';
import { lookAtLanguages } from './every-language/look.ts';

/** Checks that everyone can use and read what the page shows now. */
export async function expectAccessible(page: Page): Promise<void> {
  // Colours on their way from one to another are nobody's.
  await page.evaluate(async () => {
    const passing = document
      .getAnimations()
      .filter(
        ({ playState, effect }) => playState === 'running' && effect?.getTiming().iterations !== Infinity,
      );
    await Promise.allSettled(passing.map(({ finished }) => finished));
  });
  const check = new AxeBuilder({ page }).options({ resultTypes: ['violations'] });
  // What several frames say is put together on a further page, which takes as long again.
  if (page.frames().length === 1) check.setLegacyMode();
  const { violations } = await check.analyze();
  const faults = violations.map(({ id, nodes }) => [
    id,
    nodes.map(({ html, failureSummary }) => `${html}\n${failureSummary}`),
  ]);
  expect(faults).toEqual([]);
  await lookAtLanguages(page);
}
