import { type PlacedKind, tenth } from '#shared/boards/placing.ts';
import { clamp } from '#shared/boards/view.ts';
import type { BoardItem, ItemBox, ItemDataByKind } from '#shared/records/boards.ts';
import type { BoardTool } from '../board-tool.ts';
import type { BoardStore } from '../store/board-store.ts';

/** One above everything on the board. */
export function nextZ(store: BoardStore): number {
  let highest = 0;
  for (const { z } of store.getState().items.values()) highest = Math.max(highest, z);
  return highest + 1;
}

/** Frames lie under what is put on them. */
function zBelowAll(store: BoardStore): number {
  let lowest = 0;
  for (const { z } of store.getState().items.values()) lowest = Math.min(lowest, z);
  return lowest - 1;
}

/** An item of this person's on the page that they look at. */
export function ownItem<Kind extends BoardItem['kind']>(
  store: BoardStore,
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
export function newItemFor(store: BoardStore, kind: PlacedKind, box: ItemBox, tool: BoardTool): BoardItem {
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
