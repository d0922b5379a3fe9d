/**
 * The paper that people look at and draw on: three canvases, the view, and the input. It follows the board's store and
 * reaches the screen without React, since views, pointers and strokes change in every frame.
 */
import { itemsBounds, type Point } from '#shared/boards/item-geometry.ts';
import { drawPresence } from '#shared/boards/paint/paint-presence.ts';
import { boardRights } from '#shared/boards/rights.ts';
import { type BoardSection, fitBoardView } from '#shared/boards/sections.ts';
import { clearTextCaches } from '#shared/boards/text-widths.ts';
import {
  fitViewport,
  fitWorld,
  type Insets,
  keepViewOnBoard,
  screenToBoard,
  type Viewport,
  zoomAt,
} from '#shared/boards/view.ts';
import type { BoardItem } from '#shared/records/boards.ts';
import { maxZoom, minZoom, worldHeight, worldWidth } from '#shared/vocabulary/boards.ts';
import { isPhoneLayout } from '#web/foundation/look/narrow-layout.ts';
import { type BoardTool, showsHandles } from '../board-tool.ts';
import type { Desk } from '../gestures/gesture.ts';
import { createGlide } from '../gestures/pan.ts';
import { createBoardInput } from '../input/board-input.ts';
import { pressKey } from '../input/keys.ts';
import type { BoardStore } from '../store/board-store.ts';
import { type BoardStoreState, FIRST_VIEW } from '../store/state.ts';
import { followCamera } from './follow-camera.ts';
import { createItemsLayer } from './items-layer.ts';
import { othersOf, reachOfOthers } from './others-layer.ts';
import { createOverlay } from './overlay.ts';
import { drawOwn, reachOfOwn } from './own-layer.ts';
import { createTvView, type TvControl } from './tv-view.ts';

/** An empty board is not looked at from farther away. */
const START_ZOOM_MIN = 0.32;
/** Smaller texts cannot be read on a phone. */
const READABLE_ZOOM = 0.17;
/** Once the zoom has stood still for so long, it is painted for. */
const REST_MS = 120;
/** As often as each of the others tells what they do. One's own line is not kept waiting for them more often. */
const OTHERS_MS = 80;

type StageOptions = {
  tool: BoardTool;
  editingId: string | null;
  isDark: boolean;
  images: ReadonlyMap<string, ImageBitmap>;
  onEditNote: ((id: string) => void) | undefined;
  onPlaced: (kind: 'note' | 'text', pointerType: string) => void;
};

type Parts = {
  store: BoardStore;
  element: HTMLElement;
  /**
   * The page, what the others do, and what the person does. Each is drawn when something of its own changes: one's line
   * would come later if all that twenty others draw had to be painted with it.
   */
  canvases: Record<'items' | 'others' | 'own', HTMLCanvasElement>;
  /** What floats over the board's edges. */
  insets: () => Insets;
  /** A section was turned to, or the view left it. */
  onSection: (id: string | null) => void;
  /** Of a screen on a wall. */
  tvControl: TvControl | undefined;
};

export type Stage = ReturnType<typeof createStage>;

export function createStage(parts: Parts, first: StageOptions) {
  const { store, element, canvases, insets, onSection, tvControl } = parts;
  // Shown sooner than the page around it, where the browser can.
  const itemsPaper = canvases.items.getContext('2d', { desynchronized: true, alpha: false });
  const [others, own] = [createOverlay(canvases.others), createOverlay(canvases.own)];
  const items = createItemsLayer(drawSoon);
  let options = first;
  let size = { w: 0, h: 0, dpr: 1 };
  let offset: Point | null = null;
  let state = store.getState();
  const changed = { items: true, view: true, others: true, own: true };
  let frame = 0;
  let rest: ReturnType<typeof setTimeout> | undefined;
  let hasLooked = false;
  /** Where the person began, until they do something. */
  let firstLook: Viewport | null = null;
  /** When the others were drawn last. */
  let othersAt = 0;

  const view = () => store.getState().viewport;
  const scale = () => view().z * size.dpr;

  const screenPoint = ({ x, y }: Point): Point => {
    offset ??= element.getBoundingClientRect();
    return { x: x - offset.x, y: y - offset.y };
  };
  const forgetOffset = () => {
    offset = null;
  };

  function look(next: Viewport, how: { fromFollow?: boolean; glide?: boolean } = {}): void {
    store.setViewport(size.w > 0 ? keepViewOnBoard(next, size.w, size.h, minZoom) : next, how);
  }

  const desk: Desk = {
    store,
    element,
    items,
    tool: () => options.tool,
    rights: () => boardRights(store.getState()),
    isDark: () => options.isDark,
    view,
    size: () => size,
    setView: (next) => {
      onSection(null);
      look(next);
    },
    screenPoint,
    boardPoint: (at) => {
      const { x, y } = screenPoint(at);
      return screenToBoard(view(), x, y);
    },
    pageItems: () => {
      takeItems();
      return items.scene.painted.map(({ item }) => item);
    },
    redraw: () => {
      changed.own = true;
      drawSoon();
    },
    editItem: (id) => options.onEditNote?.(id),
    placed: (kind, pointerType) => options.onPlaced(kind, pointerType),
  };
  const glide = createGlide(desk);
  const input = createBoardInput(desk, glide, () => options.editingId);
  const camera = followCamera(store, () => size, look);
  const tv =
    tvControl &&
    createTvView(tvControl, { store, size: () => size, pageItems: desk.pageItems, look, zoomBy });

  /** The newest items, also when the next frame is still to come. */
  function takeItems(): void {
    if (!changed.items) return;
    changed.items = false;
    const { items: all, pageId } = store.getState();
    items.setItems(all, pageId);
  }

  const drawOptions = ({ board, following, onlyTheirs }: BoardStoreState) => ({
    dpr: size.dpr,
    dark: options.isDark,
    images: options.images,
    namesHidden: board?.namesHidden,
    onlyWorkOf: onlyTheirs ? following : null,
  });
  const takeNames = () => {
    const writers = store.getState().people.filter(({ kind }) => kind !== 'sibbo');
    items.setNames(new Map(writers.map(({ id, name }) => [id, name])));
  };
  const repaint = () => {
    items.setOptions(drawOptions(store.getState()));
    changed.others = changed.own = true;
  };

  function follow(): void {
    const before = state;
    state = store.getState();
    const differs = (...names: (keyof BoardStoreState)[]) =>
      names.some((name) => state[name] !== before[name]);
    if (differs('items', 'pageId')) changed.items = changed.own = true;
    if (differs('live', 'people', 'pageId')) changed.others = true;
    if (differs('selection')) changed.own = true;
    if (differs('viewport')) {
      changed.view = changed.others = changed.own = true;
      const { x, y, z } = state.viewport;
      element.dataset.view = `${Math.round(x)},${Math.round(y)},${z.toFixed(3)}`;
      if (z !== before.viewport.z) restSoon();
    }
    if (differs('selection')) outlineSelected();
    if (differs('people')) takeNames();
    if (differs('following', 'onlyTheirs') || state.board?.namesHidden !== before.board?.namesHidden) {
      repaint();
    }
    camera.follow(state, before);
    tv?.follow(state, before);
    drawSoon();
  }

  /** What is being written has an outline of its own, which grows with the text. */
  function outlineSelected(): void {
    items.setSelected(new Set([...store.getState().selection].filter((id) => id !== options.editingId)));
  }

  function restSoon(): void {
    clearTimeout(rest);
    rest = setTimeout(() => items.rest(scale()), REST_MS);
  }

  /** While nothing changes, nothing is drawn: the page has its time for other things, such as letters, and the computer rests. */
  function drawSoon(): void {
    frame ||= requestAnimationFrame(drawFrame);
  }

  function drawFrame(now: number): void {
    frame = 0;
    takeItems();
    // By now the bars over the board are there, which take some of its room.
    if (!hasLooked) lookFirst();
    const isMoved = changed.view;
    changed.view = false;
    if (itemsPaper && (isMoved || items.isWaiting)) items.paint(itemsPaper, view(), scale(), isMoved);
    const isDue = !input.gesture || now - othersAt >= OTHERS_MS;
    // The view has moved under them: they cannot wait then.
    if (changed.others && (isDue || isMoved)) {
      changed.others = false;
      othersAt = now;
      drawOthers();
    }
    if (changed.own) drawOwnWork();
    changed.own = false;
    if (items.isWaiting || changed.others) drawSoon();
  }

  function drawOthers(): void {
    const state = store.getState();
    const live = othersOf(state, size);
    others.show(reachOfOthers(live, view()), view(), size, (paper, part) => {
      const { board, people, pageId } = state;
      const look = { dpr: size.dpr, dark: options.isDark, namesHidden: board?.namesHidden };
      drawPresence(paper, live, part, people, pageId, look);
    });
  }

  function drawOwnWork(): void {
    const { gesture } = input;
    const hasHandles = showsHandles(options.tool.kind) && desk.rights().canEdit && !options.editingId;
    const selected = hasHandles ? input.singleSelected() : undefined;
    const picture = {
      gesture,
      handled: gesture ? (gesture.shown?.() ?? null) : (selected ?? null),
      eraser: options.tool.kind === 'eraser' || gesture?.kind === 'erase' ? input.pointer : null,
    };
    own.show(reachOfOwn(picture, view(), size), view(), size, (paper, part) =>
      drawOwn(paper, picture, part, size.dpr, options.isDark),
    );
  }

  function measure(): void {
    const [w, h, dpr] = [element.clientWidth, element.clientHeight, window.devicePixelRatio || 1];
    forgetOffset();
    if (w === size.w && h === size.h && dpr === size.dpr) return;
    const isOtherScreen = dpr !== size.dpr;
    size = { w, h, dpr };
    canvases.items.width = Math.max(1, Math.round(w * dpr));
    canvases.items.height = Math.max(1, Math.round(h * dpr));
    if (isOtherScreen) {
      others.reset();
      own.reset();
      repaint();
    }
    changed.view = changed.others = changed.own = true;
    // The frame around the board may still have been on its way.
    if (firstLook === view()) hasLooked = false;
    items.rest(scale());
  }

  /** Where the person begins, unless somebody else's view has come before. */
  function lookFirst(): void {
    const { me, viewport } = store.getState();
    if (hasLooked || !me || size.w === 0 || size.h === 0) return;
    hasLooked = true;
    if (viewport !== FIRST_VIEW && viewport !== firstLook) return;
    if (tv) {
      tv.fitNotes();
      firstLook = view();
      items.rest(scale());
      return;
    }
    const fit = fitBoardView(desk.pageItems(), size.w, size.h, {
      insets: insets(),
      smallestZoom: minZoom,
      narrow: isPhoneLayout(),
      readableZoom: READABLE_ZOOM,
    });
    const whole = fitWorld(viewport, size.w, size.h);
    // Whoever came to follow somebody has not gone their own way by it.
    const fromFollow = store.getState().following !== null;
    const start = whole.z >= START_ZOOM_MIN ? whole : { x: -75, y: -237.5, z: START_ZOOM_MIN };
    look(fit?.vp ?? start, { fromFollow });
    onSection(fit?.section ?? null);
    firstLook = view();
    items.rest(scale());
  }

  function zoomBy(factor: number, at: Point = { x: size.w / 2, y: size.h / 2 }): void {
    onSection(null);
    look(zoomAt(view(), factor, at.x, at.y, minZoom, maxZoom));
  }

  function turnWheel(event: WheelEvent): void {
    event.preventDefault();
    glide.stop();
    if (event.ctrlKey || event.metaKey) {
      zoomBy(Math.exp(-event.deltaY / 200), screenPoint({ x: event.clientX, y: event.clientY }));
      return;
    }
    const lines = event.deltaMode === WheelEvent.DOM_DELTA_LINE ? 16 : 1;
    const unit = event.deltaMode === WheelEvent.DOM_DELTA_PAGE ? element.clientHeight : lines;
    const { x, y, z } = view();
    desk.setView({ x: x + (event.deltaX * unit) / z, y: y + (event.deltaY * unit) / z, z });
  }

  const onFonts = () => {
    clearTextCaches();
    repaint();
  };

  const ending = new AbortController();
  const until = { signal: ending.signal };
  const press = (event: PointerEvent) => {
    firstLook = null;
    input.down(event);
  };
  element.addEventListener('pointerdown', press, until);
  element.addEventListener('pointermove', input.move, until);
  element.addEventListener('pointerup', input.up, until);
  element.addEventListener('pointercancel', input.cancel, until);
  element.addEventListener('lostpointercapture', input.cancel, until);
  element.addEventListener('contextmenu', (event) => event.preventDefault(), until);
  element.addEventListener('wheel', turnWheel, { ...until, passive: false });
  // Also after a press on one of the buttons around the board.
  const pressHere = (event: KeyboardEvent) => {
    const { target } = event;
    const isHere =
      target === document.body || (target instanceof Node && element.parentElement?.contains(target));
    if (isHere) pressKey(desk, event);
  };
  document.addEventListener('keydown', pressHere, until);
  document.addEventListener('touchend', input.fingersGone, until);
  document.addEventListener('touchcancel', input.fingersGone, until);
  document.addEventListener('scroll', forgetOffset, { ...until, capture: true });
  window.addEventListener('resize', measure, until);
  // A font's parts load when a text first needs them.
  document.fonts.addEventListener('loadingdone', onFonts, until);
  const resized = new ResizeObserver(measure);
  resized.observe(element);
  const unsubscribe = store.subscribe(follow);
  measure();
  takeNames();
  repaint();

  return {
    setOptions: (next: StageOptions) => {
      const before = options;
      options = next;
      if (next.isDark !== before.isDark || next.images !== before.images) repaint();
      if (next.editingId !== before.editingId) {
        items.setChanged(withoutText(next.editingId));
        outlineSelected();
      }
      changed.own = true;
      drawSoon();
    },

    /** The page's content, or a box of it. */
    fit: (section?: BoardSection) => {
      const box = section?.box ?? itemsBounds(desk.pageItems());
      onSection(null);
      if (box) look(fitViewport(box, size.w, size.h, insets(), minZoom, 1, section ? 'top' : 'centre'));
      else look(fitWorld(view(), size.w, size.h, worldWidth, worldHeight));
      if (section) onSection(section.id);
    },
    zoomBy,

    stop: () => {
      ending.abort();
      unsubscribe();
      resized.disconnect();
      clearTimeout(rest);
      glide.stop();
      camera.stop();
      tv?.stop();
      input.stop();
      cancelAnimationFrame(frame);
    },
  };

  /** While somebody writes, their text stands in the editor over it. A note's is covered by the editor. */
  function withoutText(id: string | null): ReadonlyMap<string, BoardItem> {
    const item = id === null ? undefined : store.getState().items.get(id);
    if (item?.kind === 'text') return new Map([[item.id, { ...item, data: { ...item.data, text: '' } }]]);
    if (item?.kind === 'shape') return new Map([[item.id, { ...item, data: { ...item.data, text: '' } }]]);
    return new Map();
  }
}
