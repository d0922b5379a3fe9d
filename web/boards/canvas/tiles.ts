/**
 * Pictures of a page, cut into squares: moving the view only puts them somewhere else. They are painted for the zoom at
 * which the view rests, from the middle outwards and a few milliseconds at a time. Until a square is there, an older one
 * stands in for it, larger or smaller than it was painted; beneath them all lies a small picture of the whole page, and before
 * that is there a mere sketch, which comes first of all: nobody ever looks at empty paper where something lies.
 */
import type { Box } from '#shared/boards/item-geometry.ts';
import { meets, union } from '#shared/boards/item-geometry.ts';
import type { Viewport } from '#shared/boards/view.ts';
import { worldHeight, worldWidth } from '#shared/vocabulary/boards.ts';

const TILE = 512;
/** Pixels per board unit of the small picture. */
const OVERVIEW_SCALE = 0.2;
const SKETCH_SCALE = 0.1;
/** Where painting is cut off, pixels come out a little different. So many more are painted, and not used. */
const BEYOND = 2;
/** Tiles are about 1 MB each. */
const MOST_TILES = 160;

type Tile = {
  column: number;
  row: number;
  context: CanvasRenderingContext2D;
  /** Something of the page is on it. */
  isReady: boolean;
  /** What has to be painted anew, in board units. */
  stale: Box | null;
};

/** All tiles of one zoom. `scale`: pixels per board unit. */
type Level = { scale: number; tiles: Map<string, Tile> };

/** How exactly something is painted. */
export type Detail = 'sketch' | 'small' | 'whole';

/** Paints a part of the page, and pauses after each item. */
type PaintArea = (
  context: CanvasRenderingContext2D,
  area: Box,
  scale: number,
  detail: Detail,
) => Iterator<void>;

/** `pixels`: the part of the tile that is painted anew. */
type Job = { tile: Tile; pixels: Box; steps: Iterator<void> };

const keyOf = (column: number, row: number) => `${column},${row}`;

const tileBox = ({ scale }: Level, { column, row }: Pick<Tile, 'column' | 'row'>): Box => {
  const size = TILE / scale;
  return { x: column * size, y: row * size, w: size, h: size };
};

function newContext(): CanvasRenderingContext2D | null {
  const canvas = document.createElement('canvas');
  canvas.width = canvas.height = TILE;
  // Nothing shines through, so they are put side by side without looking at what lies beneath.
  return canvas.getContext('2d', { alpha: false });
}

export type Tiles = ReturnType<typeof createTiles>;

export function createTiles(paint: PaintArea) {
  const sketch: Level = { scale: SKETCH_SCALE, tiles: new Map() };
  const overview: Level = { scale: OVERVIEW_SCALE, tiles: new Map() };
  let current: Level = { scale: 1, tiles: new Map() };
  let older: Level | null = null;
  let job: Job | null = null;
  /** Where an area is painted before it takes the place of what is there. */
  const draft = newContext();

  const levels = () => [sketch, overview, current, ...(older ? [older] : [])];

  /** The part of the page that is in sight, at a zoom. */
  const shownBy = (view: Viewport, width: number, height: number, scale: number): Box => ({
    x: view.x,
    y: view.y,
    w: width / scale,
    h: height / scale,
  });

  /** Those that a part of the page needs, from its middle outwards. */
  function tilesFor(level: Level, box: Box): Tile[] {
    const size = TILE / level.scale;
    const [cx, cy] = [(box.x + box.w / 2) / size - 0.5, (box.y + box.h / 2) / size - 0.5];
    const found: { tile: Tile; away: number }[] = [];
    for (let row = Math.floor(box.y / size); row * size < box.y + box.h; row += 1) {
      for (let column = Math.floor(box.x / size); column * size < box.x + box.w; column += 1) {
        const tile = level.tiles.get(keyOf(column, row)) ?? addTile(level, column, row);
        if (tile) found.push({ tile, away: Math.hypot(column - cx, row - cy) });
      }
    }
    return found.toSorted((a, b) => a.away - b.away).map(({ tile }) => tile);
  }

  function addTile(level: Level, column: number, row: number): Tile | undefined {
    const context = newContext();
    if (!context) return undefined;
    const tile: Tile = { column, row, context, isReady: false, stale: null };
    tile.stale = tileBox(level, tile);
    level.tiles.set(keyOf(column, row), tile);
    return tile;
  }

  const detailOf = (level: Level): Detail =>
    level === sketch ? 'sketch' : level === overview ? 'small' : 'whole';

  function nextJob(shown: Box, isAtRest: boolean): Job | null {
    const begin = (level: Level, tile: Tile): Job | null => {
      const { stale } = tile;
      if (!stale || !draft) return null;
      tile.stale = null;
      const pixels = pixelsOf(level, tile, stale);
      draft.setTransform(1, 0, 0, 1, 0, 0);
      draft.save();
      draft.beginPath();
      draft.rect(pixels.x - BEYOND, pixels.y - BEYOND, pixels.w + 2 * BEYOND, pixels.h + 2 * BEYOND);
      draft.clip();
      const { scale } = level;
      const { x, y } = tileBox(level, tile);
      draft.setTransform(scale, 0, 0, scale, -x * scale, -y * scale);
      const area = {
        x: x + (pixels.x - BEYOND) / scale,
        y: y + (pixels.y - BEYOND) / scale,
        w: (pixels.w + 2 * BEYOND) / scale,
        h: (pixels.h + 2 * BEYOND) / scale,
      };
      return { tile, pixels, steps: paint(draft, area, scale, detailOf(level)) };
    };
    const around = { x: shown.x - shown.w / 4, y: shown.y - shown.h / 4, w: shown.w * 1.5, h: shown.h * 1.5 };
    const page = { x: 0, y: 0, w: worldWidth, h: worldHeight };
    const whole = [overview, page] as const;
    const hasOverview = tilesFor(overview, page).every(({ isReady }) => isReady);
    if (hasOverview) sketch.tiles.clear();
    // What is in sight, then the whole page in small, then what comes into sight next.
    const wanted = [
      ...(hasOverview ? [] : [[sketch, page] as const]),
      ...(isAtRest ? [[current, shown] as const, whole, [current, around] as const] : [whole]),
    ];
    for (const [level, box] of wanted) {
      const tile = tilesFor(level, box).find(({ stale }) => stale);
      if (tile) return begin(level, tile);
    }
    return null;
  }

  /** An area of a tile in whole pixels: one that ends between two would leave a seam. */
  function pixelsOf({ scale }: Level, { column, row }: Tile, area: Box): Box {
    const inTile = (at: number) => Math.min(TILE, Math.max(0, at));
    const x = inTile(Math.floor(area.x * scale - column * TILE));
    const y = inTile(Math.floor(area.y * scale - row * TILE));
    const right = inTile(Math.ceil((area.x + area.w) * scale - column * TILE));
    const bottom = inTile(Math.ceil((area.y + area.h) * scale - row * TILE));
    return { x, y, w: right - x, h: bottom - y };
  }

  function finish({ tile, pixels: { x, y, w, h } }: Job): void {
    if (!draft) return;
    draft.restore();
    tile.isReady = true;
    if (w === 0 || h === 0) return;
    tile.context.drawImage(draft.canvas, x, y, w, h, x, y, w, h);
  }

  /** Far ones go first. */
  function forgetFarTiles(shown: Box): void {
    if (current.tiles.size <= MOST_TILES) return;
    const away = (tile: Tile) => {
      const { x, y, w, h } = tileBox(current, tile);
      return Math.hypot(x + w / 2 - shown.x - shown.w / 2, y + h / 2 - shown.y - shown.h / 2);
    };
    const far = [...current.tiles].toSorted(([, a], [, b]) => away(b) - away(a));
    for (const [key] of far.slice(0, far.length - MOST_TILES / 2)) current.tiles.delete(key);
  }

  return {
    /** Begins to paint for another zoom. */
    rest: (scale: number) => {
      if (scale === current.scale) return;
      const hasPicture = [...current.tiles.values()].some(({ isReady }) => isReady);
      if (hasPicture || !older) older = current;
      current = { scale, tiles: new Map() };
    },

    /** Another page. */
    clear: () => {
      sketch.tiles.clear();
      overview.tiles.clear();
      current.tiles.clear();
      older = null;
      job = null;
      draft?.restore();
    },

    /** What is there is shown until it has been painted anew. */
    repaint: (area: Box | 'all') => {
      for (const level of levels()) {
        for (const tile of level.tiles.values()) {
          const box = tileBox(level, tile);
          if (area === 'all') tile.stale = box;
          else if (meets(box, area)) tile.stale = tile.stale ? union(tile.stale, area) : area;
        }
      }
    },

    /** Paints something over what is there, without painting that anew. */
    add: (area: Box, paintIt: (context: CanvasRenderingContext2D, scale: number) => void) => {
      for (const level of levels()) {
        for (const tile of level.tiles.values()) {
          const box = tileBox(level, tile);
          if (!meets(box, area)) continue;
          // What is being painted right now would cover it again.
          if (job?.tile === tile) tile.stale = tile.stale ? union(tile.stale, area) : area;
          if (!tile.isReady) continue;
          tile.context.setTransform(
            level.scale,
            0,
            0,
            level.scale,
            -box.x * level.scale,
            -box.y * level.scale,
          );
          paintIt(tile.context, level.scale);
          tile.context.setTransform(1, 0, 0, 1, 0, 0);
        }
      }
    },

    /** Goes on painting until `until`. Answers whether there is something new to show, and whether all is there. */
    work: (
      view: Viewport,
      { width, height }: { width: number; height: number },
      scale: number,
      until: number,
    ): { isNew: boolean; isDone: boolean } => {
      let isNew = false;
      const shown = shownBy(view, width, height, scale);
      for (;;) {
        job ??= nextJob(shown, scale === current.scale);
        if (!job) {
          // Everything is there, so nothing has to stand in any more.
          if (scale === current.scale) older = null;
          forgetFarTiles(shown);
          return { isNew, isDone: true };
        }
        const { done } = job.steps.next();
        if (done) {
          finish(job);
          isNew = true;
          job = null;
        }
        if (performance.now() >= until) return { isNew, isDone: false };
      }
    },

    /** Puts the tiles where the view has them. `scale`: pixels per board unit on the target. */
    show: (target: CanvasRenderingContext2D, view: Viewport, scale: number, paper: string) => {
      const { width, height } = target.canvas;
      const shown = shownBy(view, width, height, scale);
      const left = Math.round(view.x * scale);
      const top = Math.round(view.y * scale);
      const put = (level: Level) => {
        const size = (TILE * scale) / level.scale;
        for (const tile of level.tiles.values()) {
          if (!tile.isReady || !meets(tileBox(level, tile), shown)) continue;
          // Edges are rounded alike, so that neighbours touch.
          const x = Math.round(tile.column * size) - left;
          const y = Math.round(tile.row * size) - top;
          const w = Math.round((tile.column + 1) * size) - left - x;
          const h = Math.round((tile.row + 1) * size) - top - y;
          target.drawImage(tile.context.canvas, x, y, w, h);
        }
      };
      const isWhole = scale === current.scale && tilesFor(current, shown).every(({ isReady }) => isReady);
      if (!isWhole) {
        target.fillStyle = paper;
        target.fillRect(0, 0, width, height);
        put(sketch);
        put(overview);
        if (older) put(older);
      }
      put(current);
    },
  };
}
