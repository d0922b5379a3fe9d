import { appQueryCache } from '#web/foundation/query-cache.ts';
import { readMessage } from '../queries.ts';
import { takeMessage } from './loaded-messages.ts';

/** Reads one message again after the person changed it, wherever it is shown. Without an answer it stays as it was. */
export async function refreshMessage(id: string): Promise<void> {
  try {
    takeMessage(appQueryCache, await readMessage(id));
  } catch {
    // The next reading of the conversation brings it.
  }
}
