/*
 * Turns a key press into undo, redo, deletion, a nudge or a cleared selection in the desk's store.
 * Presses while somebody writes in a field are left alone, Ctrl or Cmd combinations are settled
 * next, and what remains acts on the selection.
 */
import { isWriting } from '#web/foundation/is-writing.ts';
import type { Desk } from '../gestures/gesture.ts';
import { deleteOps, movedWith, moveOps } from '../gestures/many-items.ts';

const ARROWS: Readonly<Record<string, readonly [x: number, y: number]>> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
};
const NUDGE = 10;
const LARGE_NUDGE = 50;

export function pressKey(desk: Desk, event: KeyboardEvent): void {
  if (isWriting(event.target)) return;
  const { store } = desk;
  const { canEdit } = desk.rights();
  const { selection } = store.getState();
  const key = event.key.toLowerCase();
  if (event.ctrlKey || event.metaKey) {
    const isRedo = key === 'y' || (key === 'z' && event.shiftKey);
    // Other combinations leave here untouched, so Ctrl+Backspace deletes nothing.
    if (!isRedo && key !== 'z') return;
    event.preventDefault();
    if (canEdit) (isRedo ? store.redo : store.undo)();
    return;
  }
  if (event.key === 'Escape') store.clearSelection();
  else if (selection.size === 0) return;
  else if (event.key === 'Delete' || event.key === 'Backspace') {
    event.preventDefault();
    if (canEdit) store.commit(deleteOps(store, selection));
    store.clearSelection();
  } else if (ARROWS[event.key] && canEdit) {
    event.preventDefault();
    const [x, y] = ARROWS[event.key] ?? [0, 0];
    const by = event.shiftKey ? LARGE_NUDGE : NUDGE;
    // Shift with ArrowLeft gives x = -1 * 50 = -50 and leaves y at 0.
    store.commit(moveOps(movedWith(desk.pageItems(), selection), x * by, y * by));
  }
}
