/** Resizing and turning the selected item by its handles. */
import { type Handle, resizeBox } from '#shared/boards/handles.ts';
import { tenth } from '#shared/boards/placing.ts';
import { textBoxSize, textSizeOf } from '#shared/boards/text-fit.ts';
import type { BoardItem, ItemBox, ItemPatch } from '#shared/records/boards.ts';
import { clientPoint, type Desk, type Gesture } from './gesture.ts';

/**
 * Until `end` commits a single patch, the change exists just as a preview in the items layer.
 */
export function startReshape(desk: Desk, event: PointerEvent, item: BoardItem, handle: Handle): Gesture {
  const isTurning = handle === 'rot';
  let shown: BoardItem = item;
  // Built from the original `item` each time, so rounding and earlier moves do not add up.
  const show = (box: Partial<ItemBox>) => {
    shown = { ...item, ...box };
    desk.items.setChanged(new Map([[item.id, shown]]));
    desk.redraw();
  };
  const showAsIs = () => desk.items.setChanged(new Map());

  return {
    kind: isTurning ? 'rotate' : 'resize',
    pointerId: event.pointerId,
    pointerType: event.pointerType,
    move: (event) => {
      const at = desk.boardPoint(clientPoint(event));
      if (!isTurning) return show(resizeBox(item, handle, at));
      // The angle from the centre to the pointer. Straight above it is -90, and the 90 added below
      // makes that 0, upright; to the right gives 90.
      const angle = Math.atan2(at.y - item.y - item.h / 2, at.x - item.x - item.w / 2);
      return show({ rot: snappedAngle((angle * 180) / Math.PI + 90, event.shiftKey) });
    },
    end: (isCancelled) => {
      // Still the same object if the pointer never moved, and then nothing is committed.
      if (!isCancelled && shown !== item) {
        const patch: ItemPatch = isTurning ? { rot: shown.rot } : sizeOf(shown);
        desk.store.commit([{ type: 'update', id: item.id, patch }]);
      }
      showAsIs();
    },
    drop: showAsIs,
    shown: () => shown,
  };
}

/** With Shift in steps; without, almost upright is upright. */
function snappedAngle(angle: number, isStepping: boolean): number {
  // 52 becomes 45, as 52 / 15 rounds to 3.
  if (isStepping) return Math.round(angle / 15) * 15;
  // 92 is within 3 of 90 and becomes 90; 95 stays 95.
  const right = Math.round(angle / 90) * 90;
  return Math.abs(angle - right) <= 3 ? right : tenth(angle);
}

/** The box of a text fits its lines, which break anew at the new width. */
function sizeOf(item: BoardItem): ItemPatch {
  // Other kinds, blank texts and a missing canvas context keep the dragged box, rounded. For a
  // text, the measured size overrides the dragged one.
  const { x, y, w, h, rot } = item;
  const box = { x: tenth(x), y: tenth(y), w: tenth(w), h: tenth(h), rot };
  const paper = document.createElement('canvas').getContext('2d');
  if (item.kind !== 'text' || item.data.text.trim() === '' || !paper) return box;
  const { text } = item.data;
  return { ...box, ...textBoxSize(paper, item, text, textSizeOf(paper, item, text), w) };
}
