/** Choosing items, and dragging what is chosen. */
import { type Box, boundsOf, itemsInRect, type Point } from '#shared/boards/item-geometry.ts';
import { BOARD_ACCENT } from '#shared/boards/paint/colours.ts';
import { tenth } from '#shared/boards/placing.ts';
import { clientPoint, type Desk, DRAG_SLOP, type Gesture } from './gesture.ts';
import { movedWith, moveOps } from './many-items.ts';

/** A rectangle that chooses what it touches; with Shift it adds to what is chosen. */
export function startMarquee(desk: Desk, event: PointerEvent): Gesture {
  const { store } = desk;
  const isAdding = event.shiftKey;
  const before = store.getState().selection;
  const start = desk.boardPoint(clientPoint(event));
  let end = start;
  if (!isAdding) store.clearSelection();

  return {
    kind: 'marquee',
    pointerId: event.pointerId,
    pointerType: event.pointerType,
    move: (event) => {
      end = desk.boardPoint(clientPoint(event));
      desk.redraw();
    },
    end: (isCancelled) => {
      const rect = boundsOf([start, end]);
      const { z } = desk.view();
      const isClick = rect.w * z < DRAG_SLOP && rect.h * z < DRAG_SLOP;
      if (isCancelled || isClick) return;
      const found = itemsInRect(desk.pageItems(), rect).map(({ id }) => id);
      store.select([...(isAdding ? before : []), ...found]);
    },
    drop: () => {},
    draw: (paper) => drawMarquee(paper, boundsOf([start, end]), desk.view().z),
  };
}

function drawMarquee(paper: CanvasRenderingContext2D, { x, y, w, h }: Box, zoom: number): void {
  paper.fillStyle = 'rgba(84,47,156,.10)';
  paper.strokeStyle = BOARD_ACCENT;
  paper.lineWidth = 1.5 / zoom;
  paper.setLineDash([6 / zoom, 4 / zoom]);
  paper.fillRect(x, y, w, h);
  paper.strokeRect(x, y, w, h);
  paper.setLineDash([]);
}

/**
 * Drags items. `editOnTap`: a press that does not move opens this one's text instead.
 */
export function startMove(
  desk: Desk,
  event: PointerEvent,
  chosen: ReadonlySet<string>,
  editOnTap: string | null = null,
): Gesture {
  const { store } = desk;
  const start = desk.boardPoint(clientPoint(event));
  // Their place is theirs to change only for those who may edit.
  const moved = () => (desk.rights().canEdit ? movedWith(desk.pageItems(), chosen) : []);
  const dragged = moved();
  let by: Point = { x: 0, y: 0 };
  let hasMoved = false;

  return {
    kind: 'move',
    pointerId: event.pointerId,
    pointerType: event.pointerType,
    move: (event) => {
      const at = desk.boardPoint(clientPoint(event));
      by = { x: at.x - start.x, y: at.y - start.y };
      if (!hasMoved && Math.hypot(by.x, by.y) * desk.view().z < DRAG_SLOP) return;
      if (!hasMoved) store.stopFollowing();
      hasMoved = true;
      desk.items.drag(dragged, by.x, by.y);
      desk.redraw();
    },
    end: (isCancelled) => {
      // While a column was dragged, others may have put notes onto it or taken them away.
      if (!isCancelled && hasMoved) store.commit(moveOps(moved(), tenth(by.x), tenth(by.y)));
      desk.items.drop();
      if (!isCancelled && !hasMoved && editOnTap) desk.editItem(editOnTap);
    },
    drop: () => desk.items.drop(),
  };
}
