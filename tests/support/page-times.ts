/** How long people wait for what a press shows in a conversation. */
import type { Page } from '@playwright/test';

/** When the list of messages has shown a text, or has become the one of that name, on the clock of all pages. */
const whenShown = (page: Page, shown: string) =>
  page.evaluate(
    (shown) =>
      new Promise<number>((resolve) => {
        const watcher = new MutationObserver(() => {
          const log = document.querySelector('[role="log"]');
          if (!log?.querySelector('li') || !`${log.ariaLabel} ${log.textContent}`.includes(shown)) return;
          watcher.disconnect();
          // What follows the frame's own work begins once it is on the screen.
          requestAnimationFrame(() => setTimeout(() => resolve(performance.timeOrigin + performance.now())));
        });
        watcher.observe(document, { childList: true, subtree: true });
      }),
    shown,
  );

const press = async (page: Page, selector: string) => {
  // Long lists show what fills the screen first.
  await page.locator(selector).first().waitFor({ state: 'attached' });
  return page.evaluate((selector) => {
    const start = performance.timeOrigin + performance.now();
    document.querySelector<HTMLElement>(selector)?.click();
    return start;
  }, selector);
};

/** From a click until something shows, here or on somebody else's page. */
export async function timeFrom(
  page: Page,
  selector: string,
  shown: string,
  readers = [page],
): Promise<number[]> {
  const ends = readers.map((reader) => whenShown(reader, shown));
  const start = await press(page, selector);
  return (await Promise.all(ends)).map((end) => end - start);
}
