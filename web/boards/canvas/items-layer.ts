/** The lower canvas: what lies on the page, put together from tiles. */
import { type Box, meets, widened } from '#shared/boards/item-geometry.ts';
import { paperPalette } from '#shared/boards/paint/colours.ts';
import { type ItemDrawOptions, outlineReach, paintItem } from '#shared/boards/paint/paint-item.ts';
import { type Viewport } from '#shared/boards/view.ts';
import type { BoardItem } from '#shared/records/boards.ts';
import { minZoom } from '#shared/vocabulary/boards.ts';
import { drawDots, drawPaper } from './ground.ts';
import {
  changeBetween,
  EMPTY_SCENE,
  type Painted,
  paintedItem,
  type Scene,
  sceneOf,
  unionOf,
} from './scene.ts';
import { sketchItem } from './sketch.ts';
import { createTiles, type Detail } from './tiles.ts';

/** In each frame, so that the rest of it is left for what people do. */
const PAINT_MS = 8;
/** Outlines are as thick on the screen at every zoom, so from far away they reach far. */
const OUTLINE_REACH = outlineReach(minZoom);
/** More items than this are moved as one picture. */
const MOST_PREVIEWS = 20;

export type ItemsLayer = ReturnType<typeof createItemsLayer>;

/** `onWaiting`: something is to be painted from now on. */
export function createItemsLayer(onWaiting: () => void) {
  let scene: Scene = EMPTY_SCENE;
  let all: ReadonlyMap<string, BoardItem> = new Map();
  let options: ItemDrawOptions = {};
  /** Items that look different for now, because somebody drags or erases them; null is not shown at all. */
  let changed: ReadonlyMap<string, Painted | null> = new Map();
  /** Many items that are dragged at once. */
  let lifted: { items: readonly BoardItem[]; dx: number; dy: number; picture: Picture | null } | null = null;

  const covered = ({ item, bounds }: Painted): Box =>
    options.selected?.has(item.id) ? widened(bounds, OUTLINE_REACH) : bounds;

  function* paintArea(
    paper: CanvasRenderingContext2D,
    area: Box,
    scale: number,
    detail: Detail,
  ): Generator<void> {
    const { dpr = 1, dark = false } = options;
    drawPaper(paper, area, dark);
    // Of the small picture they would be as large as peas.
    if (detail === 'whole') drawDots(paper, area, scale, dpr, dark);
    for (const known of scene.painted) {
      const one = changed.size > 0 && changed.has(known.item.id) ? changed.get(known.item.id) : known;
      if (!one || !meets(covered(one), area)) continue;
      if (detail === 'sketch') sketchItem(paper, one.item, scale, options);
      else {
        paintItem(paper, one.item, scale / dpr, options);
        yield;
      }
    }
  }
  const tiles = createTiles(paintArea);
  /** Something is to be painted. */
  let isWaiting = true;
  /** Something has been painted or moved, and is not shown yet. */
  let isOutdated = true;
  const wait = () => {
    isWaiting = true;
    onWaiting();
  };

  const repaintItems = (ids: Iterable<string>) => {
    for (const id of ids) {
      const one = changed.get(id) ?? scene.byId.get(id);
      wait();
      if (one) tiles.repaint(widened(one.bounds, options.selected?.has(id) ? OUTLINE_REACH : 0));
    }
  };

  /** Shows items otherwise than they lie on the board. An empty map shows all as they are. */
  function setChanged(items: ReadonlyMap<string, BoardItem | null>): void {
    const ids = new Set([...changed.keys(), ...items.keys()]);
    repaintItems(ids);
    changed = new Map([...items].map(([id, item]) => [id, item && paintedItem(item, all)]));
    repaintItems(ids);
  }

  return {
    get scene() {
      return scene;
    },
    get isWaiting() {
      return isWaiting;
    },

    /** Another page, or changed items. */
    setItems: (items: ReadonlyMap<string, BoardItem>, pageId: string | null) => {
      const before = scene;
      all = items;
      options = { ...options, all };
      wait();
      scene = sceneOf(items, pageId, before);
      if (before.pageId !== pageId) {
        tiles.clear();
        return;
      }
      const { areas, onTop } = changeBetween(before, scene);
      areas.forEach(tiles.repaint);
      if (onTop.length > 0) isOutdated = true;
      for (const ink of onTop) {
        const bounds = scene.byId.get(ink.id)?.bounds;
        if (bounds)
          tiles.add(bounds, (paper, scale) => paintItem(paper, ink, scale / (options.dpr ?? 1), options));
      }
    },

    /** What changes how everything looks. */
    setOptions: (next: Omit<ItemDrawOptions, 'names' | 'selected' | 'all'>) => {
      options = { ...next, names: options.names, selected: options.selected, all };
      wait();
      tiles.repaint('all');
    },

    /** Of the people who wrote the notes. Somebody comes every now and then, and has written nothing yet. */
    setNames: (names: ReadonlyMap<string, string>) => {
      const before = options.names;
      options = { ...options, names };
      const isOther = ({ item }: Painted) =>
        item.kind === 'note' && before?.get(item.createdBy) !== names.get(item.createdBy);
      repaintItems(scene.painted.filter(isOther).map(({ item }) => item.id));
    },

    setSelected: (selected: ReadonlySet<string>) => {
      const before = options.selected ?? new Set<string>();
      const other = before.symmetricDifference(selected);
      repaintItems(other);
      options = { ...options, selected };
      repaintItems(other);
    },

    setChanged,

    /** Items that are on their way somewhere else. Many are painted once and moved as one picture. */
    drag: (items: readonly BoardItem[], dx: number, dy: number) => {
      if (items.length <= MOST_PREVIEWS) {
        setChanged(new Map(items.map((item) => [item.id, { ...item, x: item.x + dx, y: item.y + dy }])));
        return;
      }
      if (!lifted) setChanged(new Map(items.map((item) => [item.id, null])));
      lifted = { items: lifted?.items ?? items, dx, dy, picture: lifted?.picture ?? null };
      isOutdated = true;
      wait();
    },
    drop: () => {
      if (lifted) isOutdated = true;
      lifted = null;
      setChanged(new Map());
    },

    /** The zoom stands still: from now on it is painted for. */
    rest: (scale: number) => {
      tiles.rest(scale);
      wait();
    },

    /** Paints for a moment and shows what is new. `isMoved`: the view is another one. */
    paint: (target: CanvasRenderingContext2D, view: Viewport, scale: number, isMoved: boolean) => {
      const { isNew, isDone } = tiles.work(view, target.canvas, scale, performance.now() + PAINT_MS);
      isWaiting = !isDone;
      if (!isNew && !isMoved && !isOutdated) return;
      isOutdated = false;
      tiles.show(target, view, scale, paperPalette(options.dark ?? false).paper);
      if (lifted) lifted = { ...lifted, picture: showLifted(target, view, scale, lifted, options) };
    },
  };
}

/** A part of the page with nothing but the dragged items on it, as they lay before. */
type Picture = { canvas: HTMLCanvasElement; box: Box; scale: number };

function showLifted(
  target: CanvasRenderingContext2D,
  view: Viewport,
  scale: number,
  {
    items,
    dx,
    dy,
    picture,
  }: { items: readonly BoardItem[]; dx: number; dy: number; picture: Picture | null },
  options: ItemDrawOptions,
): Picture {
  const { width, height } = target.canvas;
  const shown = { x: view.x - dx, y: view.y - dy, w: width / scale, h: height / scale };
  const reaches = picture && picture.scale === scale && coversItems(picture.box, shown, items);
  const latest = reaches ? picture : paintLifted(items, shown, scale, options);
  const x = Math.round((latest.box.x + dx - view.x) * scale);
  const y = Math.round((latest.box.y + dy - view.y) * scale);
  target.drawImage(latest.canvas, x, y);
  return latest;
}

/** Whether the picture has everything of the items that is in sight. */
function coversItems(box: Box, shown: Box, items: readonly BoardItem[]): boolean {
  const whole = unionOf(items);
  if (!whole) return true;
  const inSight = {
    left: Math.max(shown.x, whole.x),
    top: Math.max(shown.y, whole.y),
    right: Math.min(shown.x + shown.w, whole.x + whole.w),
    bottom: Math.min(shown.y + shown.h, whole.y + whole.h),
  };
  if (inSight.left >= inSight.right || inSight.top >= inSight.bottom) return true;
  return (
    inSight.left >= box.x &&
    inSight.top >= box.y &&
    inSight.right <= box.x + box.w &&
    inSight.bottom <= box.y + box.h
  );
}

/** Half a screen more on each side, so that it does for a while. */
function paintLifted(
  items: readonly BoardItem[],
  shown: Box,
  scale: number,
  options: ItemDrawOptions,
): Picture {
  const box = { x: shown.x - shown.w / 2, y: shown.y - shown.h / 2, w: shown.w * 2, h: shown.h * 2 };
  const canvas = document.createElement('canvas');
  canvas.width = Math.ceil(box.w * scale);
  canvas.height = Math.ceil(box.h * scale);
  const paper = canvas.getContext('2d');
  if (paper) {
    paper.setTransform(scale, 0, 0, scale, -box.x * scale, -box.y * scale);
    for (const item of items) {
      if (meets(paintedItem(item, new Map()).bounds, box)) {
        paintItem(paper, item, scale / (options.dpr ?? 1), options);
      }
    }
  }
  return { canvas, box, scale };
}
