/** Changes of all that is chosen. One names so many items at most; what lies in a frame goes with it and is not named again. */
import { inksOnNote, liesOn } from '#shared/boards/item-geometry.ts';
import { partsOf } from '#shared/parts-of.ts';
import type { BoardItem, BoardOp } from '#shared/records/boards.ts';
import { maxOpIds } from '#shared/vocabulary/boards.ts';
import type { BoardReader } from '../store/state.ts';

function idsOf(items: readonly BoardItem[]): string[][] {
  const named = new Set(items.map(({ id }) => id));
  const ids = items.filter(({ groupId }) => !groupId || !named.has(groupId)).map(({ id }) => id);
  return partsOf(ids, maxOpIds);
}

/** What is chosen on a page, with what goes along: what lies on a column, and what is drawn on a note. */
export function movedWith(items: readonly BoardItem[], chosen: ReadonlySet<string>): BoardItem[] {
  const frames = items.filter((item) => item.kind === 'frame' && chosen.has(item.id));
  const isAlong = (item: BoardItem) =>
    frames.some((frame) => item.groupId === frame.id || (frame.kind === 'frame' && liesOn(frame, item)));
  const moved = new Set(items.filter((item) => chosen.has(item.id) || isAlong(item)));
  const inks = items.filter((item) => item.kind === 'ink' && !moved.has(item));
  const drawn = new Set([...moved].flatMap((item) => inksOnNote(inks, item)));
  return items.filter((item) => moved.has(item) || drawn.has(item.id));
}

export const moveOps = (items: readonly BoardItem[], dx: number, dy: number): BoardOp[] =>
  dx === 0 && dy === 0 ? [] : idsOf(items).map((ids) => ({ type: 'move', ids, dx, dy }));

/** Of those that are still there. */
export function deleteOps(store: BoardReader, chosen: Iterable<string>): BoardOp[] {
  const { items } = store.getState();
  const there = [...chosen].flatMap((id) => items.get(id) ?? []).filter(({ deleted }) => !deleted);
  return idsOf(there).map((ids) => ({ type: 'delete', ids }));
}
