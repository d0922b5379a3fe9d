import type { Language } from '#shared/languages.ts';
import { isWriting } from './is-writing.ts';
import { languageTurn, setLanguage } from './words.ts';

const WAIT_MS = 10_000;

/**
 * Shows a page in its language at its start. It resolves once that is settled for now: words that do not come are
 * asked for again, when the connection is back or a little later, until they are there or somebody chooses another
 * language. Nobody is interrupted while they write, since the new words make the screens anew.
 */
export async function startInLanguage(choice: Language | null): Promise<void> {
  try {
    await setLanguage(choice);
  } catch {
    const turn = languageTurn();
    void whenBack().then(() => (turn === languageTurn() ? startInLanguage(choice) : undefined));
  }
}

async function whenBack(): Promise<void> {
  do {
    await new Promise<void>((resolve) => {
      const go = () => {
        clearTimeout(timer);
        window.removeEventListener('online', go);
        resolve();
      };
      const timer = setTimeout(go, WAIT_MS);
      window.addEventListener('online', go);
    });
  } while (isWriting(document.activeElement));
}
