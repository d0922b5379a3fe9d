import { itemFormat, mergeFormat } from '#shared/boards/text-fit.ts';
import type { BoardItem, BoardOp, TextFormat } from '#shared/records/boards.ts';
import type { BoardStore } from '../store/board-store.ts';

/** Nothing when the item looks as usual before and after. */
export function formatPatchOp(item: BoardItem, change: Partial<TextFormat>): BoardOp | undefined {
  const fmt = mergeFormat(itemFormat(item), change);
  if (!fmt && Object.keys(itemFormat(item)).length === 0) return undefined;
  return { type: 'update', id: item.id, patch: { data: { fmt } } };
}

export function toggleFormat(store: BoardStore, id: string, key: 'b' | 'i' | 'u'): void {
  const item = store.getState().items.get(id);
  const op = item && formatPatchOp(item, { [key]: itemFormat(item)[key] !== true });
  if (op) store.commit([op]);
}
