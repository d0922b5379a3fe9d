import { itemFormat, mergeFormat, textBoxSize, textSizeOf } from '#shared/boards/text-fit.ts';
import type { TextPaper } from '#shared/boards/text-widths.ts';
import type { BoardItem, BoardOp, TextFormat } from '#shared/records/boards.ts';
import type { BoardStore } from '../store/board-store.ts';

/** What changes; undefined takes it out of the format. */
type FormatChange = { [Member in keyof TextFormat]?: TextFormat[Member] | undefined };

/** Nothing when the item looks as usual before and after. */
export function formatPatchOp(
  item: BoardItem,
  change: FormatChange,
): Extract<BoardOp, { type: 'update' }> | undefined {
  const fmt = mergeFormat(itemFormat(item), change);
  if (!fmt && Object.keys(itemFormat(item)).length === 0) return undefined;
  return { type: 'update', id: item.id, patch: { data: { fmt } } };
}

export function toggleFormat(store: BoardStore, id: string, key: 'b' | 'i' | 'u'): void {
  const item = store.getState().items.get(id);
  const op = item && formatPatchOp(item, { [key]: itemFormat(item)[key] !== true || undefined });
  if (op) store.commit([op]);
}

/** Another size or alignment. The box of a text on its own grows with its letters, and its lines stay as they are. */
export function setFormat(store: BoardStore, id: string, change: FormatChange, paper: TextPaper): void {
  const item = store.getState().items.get(id);
  const op = item && formatPatchOp(item, change);
  if (!op) return;
  if (item.kind === 'text') {
    const { text } = item.data;
    const next = { ...item, data: { ...item.data, fmt: mergeFormat(itemFormat(item), change) } };
    const [before, size] = [textSizeOf(paper, item, text), textSizeOf(paper, next, text)];
    Object.assign(op.patch, textBoxSize(paper, next, text, size, (item.w * size) / before));
  }
  store.commit([op]);
}
