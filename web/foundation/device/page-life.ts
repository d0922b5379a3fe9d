/** Tells the windows of one browser which of their pages are still there. */
import { newClientKey } from '../client-key.ts';
import { sleep } from '../sleep.ts';

/** Names this page for the others. */
export const thisPage = newClientKey();

/** The page is about to go, unless somebody keeps it. Its requests fail before it does. */
let isGoing = false;
addEventListener('beforeunload', () => {
  isGoing = true;
});

const LAST_MOMENT_MS = 1000;

/** For what would count as failed: a page that goes never comes to the end of this, and leaves it to its heir as it was. */
export async function unlessPageGoes(): Promise<void> {
  if (isGoing) await sleep(LAST_MOMENT_MS);
}

const ends = new Map<string, Promise<void>>();

/**
 * Ends when that page is gone, and for one of the others only: that one is its heir as long as it lives itself. Browsers
 * without locks cannot tell, and take every other page for gone.
 */
export function whenHeirOf(page: string): Promise<void> {
  const end = ends.get(page) ?? holdForLife(page);
  ends.set(page, end);
  return end;
}

/** Ends once this page has the lock. The browser frees it with the page, however that ends. */
function holdForLife(page: string): Promise<void> {
  return new Promise((resolve) => {
    if (!navigator.locks) resolve();
    else {
      const hold = () => {
        resolve();
        return new Promise<never>(() => {});
      };
      navigator.locks.request(`varno.page.${page}`, hold).catch(() => resolve());
    }
  });
}

void whenHeirOf(thisPage);
