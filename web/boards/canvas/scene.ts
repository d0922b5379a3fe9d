/** The items of one page in the order in which they are painted, with what each of them covers. */
import { type Box, meets, union } from '#shared/boards/item-geometry.ts';
import { byDepth } from '#shared/boards/items.ts';
import { paintedBounds } from '#shared/boards/paint/paint-item.ts';
import type { BoardItem, ItemOf } from '#shared/records/boards.ts';

/** `pinned`: the card that the note's line leads to. */
export type Painted = { item: BoardItem; bounds: Box; pinned: BoardItem | undefined };
export type Scene = {
  pageId: string | null;
  /** From the lowest to the topmost. */
  painted: readonly Painted[];
  byId: ReadonlyMap<string, Painted>;
};

export const EMPTY_SCENE: Scene = { pageId: null, painted: [], byId: new Map() };

export const paintedItem = (item: BoardItem, all: ReadonlyMap<string, BoardItem>): Painted => ({
  item,
  bounds: paintedBounds(item, all),
  pinned: pinnedTo(item, all),
});

const pinnedTo = (item: BoardItem, all: ReadonlyMap<string, BoardItem>) =>
  item.kind === 'note' && item.data.pin ? all.get(item.data.pin.itemId) : undefined;

/** Worked out once for each change; what has not changed is taken over. */
export function sceneOf(items: ReadonlyMap<string, BoardItem>, pageId: string | null, before: Scene): Scene {
  const painted: Painted[] = [];
  const byId = new Map<string, Painted>();
  for (const item of items.values()) {
    if (item.deleted || item.pageId !== pageId) continue;
    const known = before.byId.get(item.id);
    const isSame = known?.item === item && known.pinned === pinnedTo(item, items);
    const one = known && isSame ? known : paintedItem(item, items);
    painted.push(one);
    byId.set(item.id, one);
  }
  return { pageId, painted: painted.toSorted((a, b) => byDepth(a.item, b.item)), byId };
}

type SceneChange = {
  /** What has to be painted anew. */
  areas: Box[];
  /** Strokes that nothing lies on: they are added to what is there. */
  onTop: ItemOf<'ink'>[];
};

export function changeBetween(before: Scene, after: Scene): SceneChange {
  const areas: Box[] = [];
  const isNew = ({ item }: Painted) => !before.byId.has(item.id);
  for (const one of before.painted) {
    if (after.byId.get(one.item.id) !== one) areas.push(one.bounds);
  }
  let firstOnTop = after.painted.length;
  for (let index = after.painted.length - 1; index >= 0; index -= 1) {
    const one = after.painted[index];
    if (!one || one.item.kind !== 'ink' || !isNew(one)) break;
    firstOnTop = index;
  }
  after.painted.slice(0, firstOnTop).forEach((one) => {
    if (before.byId.get(one.item.id) !== one) areas.push(one.bounds);
  });
  const added = after.painted.slice(firstOnTop);
  // They would lie under what is painted anew.
  if (added.some(({ bounds }) => areas.some((area) => meets(area, bounds)))) {
    return { areas: [...areas, ...added.map(({ bounds }) => bounds)], onTop: [] };
  }
  return { areas, onTop: added.map(({ item }) => item as ItemOf<'ink'>) };
}

export const unionOf = (boxes: readonly Box[]): Box | null =>
  boxes.reduce<Box | null>((whole, box) => (whole ? union(whole, box) : box), null);
