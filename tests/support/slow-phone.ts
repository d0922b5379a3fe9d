/** A phone in a full room: a quarter of a computer's speed, on a line that it shares. */
import type { Browser, Page } from '@playwright/test';

const BYTES_PER_SECOND = (1.6 * 1_000_000) / 8;

export async function openSlowPhone(browser: Browser): Promise<Page> {
  const context = await browser.newContext({ viewport: { width: 390, height: 780 }, hasTouch: true });
  const page = await context.newPage();
  const devTools = await context.newCDPSession(page);
  await devTools.send('Emulation.setCPUThrottlingRate', { rate: 4 });
  await devTools.send('Network.emulateNetworkConditions', {
    offline: false,
    latency: 50,
    downloadThroughput: BYTES_PER_SECOND,
    uploadThroughput: BYTES_PER_SECOND,
  });
  return page;
}

/** Marks the moment at which something is on the screen, on this page and those it loads later. */
export const markWhen = (page: Page, name: string, selector: string) =>
  page.addInitScript(
    ([name = '', selector = '']) => {
      const watcher = new MutationObserver(() => {
        if (!document.querySelector(selector)) return;
        watcher.disconnect();
        // The frame after next begins once this one is on the screen.
        requestAnimationFrame(() => requestAnimationFrame(() => performance.mark(name)));
      });
      watcher.observe(document, { childList: true, subtree: true, attributes: true });
    },
    [name, selector],
  );

export async function whenMarked(page: Page, name: string): Promise<number> {
  await page.waitForFunction((name) => performance.getEntriesByName(name).length > 0, name);
  return page.evaluate((name) => performance.getEntriesByName(name)[0]?.startTime ?? 0, name);
}

/** So long somebody takes to type a code and a name. */
const TYPING_MS = 4000;

/** Sends the form once they have typed. Answers how long it took from there until the mark. */
export async function timeFromJoining(page: Page, name: string): Promise<number> {
  await new Promise((resolve) => setTimeout(resolve, TYPING_MS));
  const pressed = await page.evaluate(() => {
    document.querySelector<HTMLButtonElement>('button[type="submit"]')?.click();
    return performance.now();
  });
  return (await whenMarked(page, name)) - pressed;
}
