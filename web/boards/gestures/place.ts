/*
 * A press fixes `start` and moves change `end` alone; the preview and the final item both take
 * their box from these two, so what is drawn is what gets placed. Nothing reaches the store before
 * the pointer lifts, which is why `drop` has nothing to undo. After a successful commit the item
 * is selected, and a text or note may open for writing.
 */
import { drawItem } from '#shared/boards/paint/paint-item.ts';
import { type PlacedKind, placementBox, textBoxAtZoom } from '#shared/boards/placing.ts';
import { clamp } from '#shared/boards/view.ts';
import type { ItemBox } from '#shared/records/boards.ts';
import { defaultItemSize, worldHeight, worldWidth } from '#shared/vocabulary/boards.ts';
import { clientPoint, type Desk, type Gesture } from './gesture.ts';
import { newItemFor } from './new-items.ts';

/** Puts a new item on the page: as large as the drag, or of the usual size for a tap. */
export function startPlace(desk: Desk, event: PointerEvent, kind: PlacedKind): Gesture {
  const { store } = desk;
  const { pointerId, pointerType } = event;
  const start = desk.boardPoint(clientPoint(event));
  let end = start;
  const drawnBox = () => placementBox(kind, desk.tool().shape, start, end, desk.view().z);

  const tappedBox = (): ItemBox => {
    const { w, h } = kind === 'text' ? textBoxAtZoom(desk.view().z) : defaultItemSize(kind);
    // Centred on the tap, then pushed back inside the world: a tap at x 0 gives x 0, not -w / 2.
    const x = clamp(start.x - w / 2, 0, worldWidth - w);
    const y = clamp(start.y - h / 2, 0, worldHeight - h);
    return { x, y, w, h, rot: 0 };
  };

  return {
    kind: 'place',
    pointerId,
    pointerType,
    move: (event) => {
      end = desk.boardPoint(clientPoint(event));
      desk.redraw();
    },
    end: (isCancelled) => {
      if (isCancelled) return;
      const item = newItemFor(store, kind, drawnBox() ?? tappedBox(), desk.tool());
      // If the commit is refused there is no item to select or edit.
      if (!store.commit([{ type: 'add', item }])) return;
      store.select([item.id]);
      if (kind === 'text' || (kind === 'note' && pointerType !== 'pen')) desk.editItem(item.id);
      if (kind === 'text' || kind === 'note') desk.placed(kind, pointerType);
    },
    drop: () => {},
    draw: (paper) => {
      const box = drawnBox();
      if (box)
        drawItem(paper, newItemFor(store, kind, box, desk.tool()), { dark: desk.isDark() }, desk.view().z);
    },
  };
}
