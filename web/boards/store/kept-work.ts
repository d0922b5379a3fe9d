/**
 * What this device has not brought to the server yet. It outlives the page: whoever opens the board here next sends it.
 * Signing out wipes it, as everything whose key begins so.
 */

import type { BoardOp } from '#shared/records/boards.ts';
import { keysOnDevice, readFromDevice } from '#web/foundation/device/device-storage.ts';
import { keepWords } from '#web/foundation/device/keep-words.ts';
import { keptRecord } from '#web/foundation/device/kept-json.ts';
import { thisPage, whenHeirOf } from '#web/foundation/device/page-life.ts';

export type KeptBatch = { key: string; ops: readonly BoardOp[] };

const PREFIX = 'varno.unsent.board.';

/** Under which each batch lies, so that it is forgotten again. */
const places = new Map<string, string>();
let count = 0;

export function keepBatch(personId: string, { key, ops }: KeptBatch): void {
  count += 1;
  const place = `${PREFIX}${personId}.${thisPage}.${String(count).padStart(8, '0')}`;
  places.set(key, place);
  keepWords(place, JSON.stringify({ key, ops }));
}

/**
 * What somebody is writing and has not put on the board yet, for when their page is torn from under them. It goes up after all
 * else that the page left. Null once it is there, or given up.
 */
export function keepWriting(personId: string, batch: KeptBatch | null): void {
  keepWords(`${PREFIX}${personId}.${thisPage}.writing`, batch && JSON.stringify(batch));
}

export function forgetBatch(key: string): void {
  const place = places.get(key);
  if (place) keepWords(place, null);
  places.delete(key);
}

/** Gives what pages that are gone have left. Another page that is still open sends its own. */
export function inheritBatches(personId: string, take: (batches: KeptBatch[]) => void): void {
  const own = `${PREFIX}${personId}.`;
  const left = keysOnDevice().filter((place) => place.startsWith(own));
  for (const [page, keys] of Map.groupBy(left, (place) => place.slice(own.length).split('.')[0] ?? '')) {
    if (page === thisPage) continue;
    void whenHeirOf(page).then(() => take(keys.toSorted().flatMap(readBatch)));
  }
}

function readBatch(place: string): KeptBatch[] {
  const { key, ops } = keptRecord<KeptBatch>(readFromDevice(place));
  if (!key || !ops) return [];
  places.set(key, place);
  return [{ key, ops }];
}
