/** What becomes of a text that somebody has written on a board: nothing of it may get lost. */
import { cachedTextFit } from '#shared/boards/paint/paint-text.ts';
import type { Paper } from '#shared/boards/paint/paper.ts';
import { nearestTextSize, textBoxSize, textSizeOf } from '#shared/boards/text-fit.ts';
import type { BoardItem, BoardOp } from '#shared/records/boards.ts';
import { bothTexts } from '#shared/texts/both-texts.ts';
import { maxItemText } from '#shared/vocabulary/boards.ts';
import { noteInPlaceOf } from '../gestures/new-items.ts';
import type { BoardStore } from '../store/board-store.ts';

/** An item as it was when somebody began to write on it. */
export type Opened = {
  item: BoardItem;
  text: string;
  /** Of a text on its own: how large it is written, and how wide it may become. */
  size: number;
  widest: number;
  /** Its lines break at its width, and not at the end of the screen. */
  isWrapped: boolean;
};

export const textOf = ({ data }: BoardItem): string => ('text' in data ? data.text : '');

/** `room`: board units from the item's left edge to the end of the screen. */
export function openText(paper: Paper, item: BoardItem, room: number): Opened {
  const text = textOf(item);
  const size = textSizeOf(paper, item, text);
  const lines = cachedTextFit(paper, item)?.fit.lines.length ?? 1;
  const isWrapped = text !== '' && lines > text.split('\n').length;
  return {
    item,
    text,
    size,
    isWrapped,
    widest: isWrapped ? Math.max(item.w, size * 2) : Math.max(size * 3, item.w, room),
  };
}

/** Somebody chose another size while writing. What wraps keeps its lines. */
export function resized({ size: before, widest, isWrapped }: Opened, size: number) {
  return { size, widest: isWrapped ? (widest * size) / before : Math.max(widest, size * 3) };
}

/** A text on its own grows with what is written; everything else keeps its size. */
export function boxFor(
  paper: Paper,
  item: BoardItem,
  text: string,
  { size, widest }: Pick<Opened, 'size' | 'widest'>,
) {
  return item.kind === 'text' ? textBoxSize(paper, item, text, size, widest) : { w: item.w, h: item.h };
}

/** The changes that keep what was written. */
export function textOps(store: BoardStore, paper: Paper, opened: Opened, written: string): BoardOp[] {
  const item = store.getState().items.get(opened.item.id);
  const own = written.slice(0, maxItemText);
  const inNewNote = () => [noteInPlaceOf(store, opened.item, own)];
  if (!item || item.deleted) return own !== opened.text && own.trim() !== '' ? inNewNote() : [];
  const text = bothTexts(opened.text, textOf(item), own);
  return text.length > maxItemText ? inNewNote() : updateOf(paper, item, opened, text);
}

function updateOf(paper: Paper, item: BoardItem, opened: Opened, text: string): BoardOp[] {
  const { id } = item;
  const over = textOf(item);
  if (item.kind !== 'text')
    return text === over ? [] : [{ type: 'update', id, patch: { data: { text } }, over }];
  if (text.trim() === '') return [{ type: 'delete', ids: [id] }];
  const box = boxFor(paper, item, text, opened);
  const fit = cachedTextFit(paper, { ...item, ...box }, text)?.fit;
  const size = nearestTextSize(fit?.size ?? item.data.size);
  const isResized = Math.abs(box.w - item.w) > 0.05 || Math.abs(box.h - item.h) > 0.05;
  if (text === over && size === item.data.size && !isResized) return [];
  return [{ type: 'update', id, patch: { ...(isResized && box), data: { text, size } }, over }];
}
