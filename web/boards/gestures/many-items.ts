/** Changes of all that is chosen. One names so many items at most; what lies in a frame goes with it and is not named again. */
import { partsOf } from '#shared/parts-of.ts';
import type { BoardItem, BoardOp } from '#shared/records/boards.ts';
import { maxOpIds } from '#shared/vocabulary/boards.ts';
import type { BoardReader } from '../store/state.ts';

function idsOf(items: readonly BoardItem[]): string[][] {
  const named = new Set(items.map(({ id }) => id));
  const ids = items.filter(({ groupId }) => !groupId || !named.has(groupId)).map(({ id }) => id);
  return partsOf(ids, maxOpIds);
}

export const moveOps = (items: readonly BoardItem[], dx: number, dy: number): BoardOp[] =>
  dx === 0 && dy === 0 ? [] : idsOf(items).map((ids) => ({ type: 'move', ids, dx, dy }));

/** Of those that are still there. */
export function deleteOps(store: BoardReader, chosen: Iterable<string>): BoardOp[] {
  const { items } = store.getState();
  const there = [...chosen].flatMap((id) => items.get(id) ?? []).filter(({ deleted }) => !deleted);
  return idsOf(there).map((ids) => ({ type: 'delete', ids }));
}
