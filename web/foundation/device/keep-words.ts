import { askBeforeLeaving } from './ask-before-leaving.ts';
import { tryToKeep } from './device-storage.ts';
import { wipeHomeCache } from './home-cache.ts';

/**
 * Keeps what somebody wrote and nobody else has yet; null forgets it. It comes before what the device keeps for speed alone. Where
 * there is no room all the same, the words last as long as the page, and the page does not go without a question.
 */
export function keepWords(key: string, text: string | null): void {
  let isKept = tryToKeep(key, text);
  if (!isKept) {
    wipeHomeCache();
    isKept = tryToKeep(key, text);
  }
  askBeforeLeaving(key, !isKept);
}
