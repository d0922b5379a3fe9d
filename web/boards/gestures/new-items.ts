import { type PlacedKind, tenth } from '#shared/boards/placing.ts';
import { clamp } from '#shared/boards/view.ts';
import type { BoardItem, BoardOp, ItemBox, ItemDataByKind } from '#shared/records/boards.ts';
import { defaultItemSize } from '#shared/vocabulary/boards.ts';
import type { BoardTool } from '../board-tool.ts';
import type { BoardReader } from '../store/state.ts';

/** One above everything on the board. */
export function nextZ(store: BoardReader): number {
  let highest = 0;
  for (const { z } of store.getState().items.values()) highest = Math.max(highest, z);
  return highest + 1;
}

/** Frames lie under what is put on them. */
function zBelowAll(store: BoardReader): number {
  let lowest = 0;
  for (const { z } of store.getState().items.values()) lowest = Math.min(lowest, z);
  return lowest - 1;
}

/** An item of this person's on the page that they look at. */
export function ownItem<Kind extends BoardItem['kind']>(
  store: BoardReader,
  kind: Kind,
  box: ItemBox,
  z: number,
  data: ItemDataByKind[Kind],
  id: string = crypto.randomUUID(),
): BoardItem {
  const { pageId, me } = store.getState();
  const item: unknown = {
    id,
    pageId,
    kind,
    ...box,
    z,
    groupId: null,
    createdBy: me?.personId,
    deleted: false,
    data,
  };
  return item as BoardItem;
}

/** What a tool puts on the page. */
export function newItemFor(store: BoardReader, kind: PlacedKind, box: ItemBox, tool: BoardTool): BoardItem {
  const place = { ...box, x: tenth(box.x), y: tenth(box.y) };
  if (kind === 'frame') return ownItem(store, kind, place, zBelowAll(store), { label: '', colour: null });
  const z = nextZ(store);
  if (kind === 'note') {
    return ownItem(store, kind, place, z, { text: '', colour: tool.noteColour, votes: {}, pin: null });
  }
  if (kind === 'text') return ownItem(store, kind, place, z, { text: '', size: 48, colour: tool.colour });
  return ownItem(store, kind, place, z, {
    shape: tool.shape,
    colour: tool.colour,
    fill: null,
    width: shapeWidth(tool.width),
    text: '',
  });
}

export const shapeWidth = (width: number): number => clamp(Math.round(width || 4), 1, 20);

/** Words that have lost their place, in a note where the item was or beside it. */
export function noteInPlaceOf(store: BoardReader, item: BoardItem, text: string): BoardOp {
  const { w, h } = defaultItemSize('note');
  const { items, pages, pageId: shown } = store.getState();
  const isThere = items.get(item.id)?.deleted === false;
  // Its page may be gone with it.
  const pageId = pages.some(({ id }) => id === item.pageId) ? item.pageId : (shown ?? item.pageId);
  const box = { x: tenth(item.x + (isThere ? item.w + 20 : 0)), y: tenth(item.y), w, h, rot: 0 };
  const data = { text, colour: 'yellow', votes: {}, pin: null } as const;
  return { type: 'add', item: { ...ownItem(store, 'note', box, nextZ(store), data), pageId } };
}
