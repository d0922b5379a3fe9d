/*
 * Erasing is a preview until the pointer lifts. Each move collects the ids it touches in `hit` and
 * hides them through the items layer; `end` commits one deletion of them all, while a cancel or
 * `drop` just shows them again.
 */
import {
  hitsItem,
  holds,
  intoBox,
  isOnInk,
  shapeOutlineDistance,
  widened,
} from '#shared/boards/item-geometry.ts';
import type { BoardItem } from '#shared/records/boards.ts';
import { clientPoint, type Desk, type Gesture } from './gesture.ts';
import { deleteOps } from './many-items.ts';

/** In screen pixels, beyond half the width of a line. */
const ERASER_REACH = 10;

/** Takes away the strokes and shapes that it passes over, never notes or pictures. */
export function startErase(desk: Desk, event: PointerEvent): Gesture {
  const hit = new Set<string>();

  const erase = (event: PointerEvent) => {
    const { x, y } = desk.boardPoint(clientPoint(event));
    // Ten screen pixels at any zoom: at zoom 2 that is 5 board units.
    const reach = ERASER_REACH / desk.view().z;
    const found = desk.pageItems().filter((item) => !hit.has(item.id) && isErased(item, x, y, reach));
    if (found.length === 0) return;
    for (const { id } of found) hit.add(id);
    // All ids so far are passed again, not just the new ones.
    desk.items.setChanged(new Map([...hit].map((id) => [id, null])));
  };
  const showAll = () => desk.items.setChanged(new Map());

  erase(event);
  return {
    kind: 'erase',
    pointerId: event.pointerId,
    pointerType: event.pointerType,
    move: erase,
    end: (isCancelled) => {
      if (!isCancelled) desk.store.commit(deleteOps(desk.store, hit));
      showAll();
    },
    drop: showAll,
  };
}

function isErased(item: BoardItem, x: number, y: number, reach: number): boolean {
  if (item.kind === 'ink') return isOnInk(item, x, y, reach);
  if (item.kind !== 'shape') return false;
  const { shape, fill, width } = item.data;
  // A filled shape is hit anywhere inside; lines and arrows have no inside.
  if (fill && shape !== 'line' && shape !== 'arrow' && hitsItem(item, x, y)) return true;
  // Width 4 at zoom 1 gives 2 + 10 = 12.
  const around = (width || 4) / 2 + reach;
  // Most are far away, and need no closer look.
  return holds(widened(item, around), intoBox(item, x, y)) && shapeOutlineDistance(item, x, y) <= around;
}
