/** The view of a screen on a wall: nobody moves it with a hand, so it sees to it that everything stays in sight. */
import { contentBounds } from '#shared/boards/item-geometry.ts';
import {
  contentFullyVisible,
  fitViewport,
  fitWorld,
  type Insets,
  type Viewport,
} from '#shared/boards/view.ts';
import type { BoardItem } from '#shared/records/boards.ts';
import { minZoom } from '#shared/vocabulary/boards.ts';
import type { BoardReader, BoardStoreState } from '../store/state.ts';

type TvView = {
  /** Shows what people wrote, and goes on doing so while they write more. */
  fitNotes: () => void;
  fitWhole: () => void;
  zoom: (factor: number) => void;
  /** By so much of the screen's width and height. */
  pan: (dx: number, dy: number) => void;
};

/** Between the canvas, which gives its view, and the keys of a remote. */
export type TvControl = ReturnType<typeof createTvControl>;

export function createTvControl() {
  let view: TvView | null = null;
  let isHeld = false;
  return {
    api: () => view,
    setApi: (next: TvView | null) => {
      view = next;
    },
    /** While it is held, the view does not move by itself. */
    isHeld: () => isHeld,
    hold: (holds: boolean) => {
      isHeld = holds;
    },
  };
}

/** Screens cut off a little at their edges. */
const INSETS: Insets = { top: 24, right: 24, bottom: 24, left: 24 };
/** A single note need not fill a wall. */
const LARGEST_ZOOM = 1.5;
const AFTER_PAGE_MS = 120;
const AFTER_CHANGE_MS = 1000;

type Stage = {
  store: BoardReader;
  size: () => { w: number; h: number };
  pageItems: () => readonly BoardItem[];
  look: (view: Viewport) => void;
  zoomBy: (factor: number) => void;
};

export function createTvView(control: TvControl, { store, size, pageItems, look, zoomBy }: Stage) {
  let isAutomatic = true;
  let hadItems = false;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const view = () => store.getState().viewport;

  const fitNotes = () => {
    const { w, h } = size();
    const box = contentBounds(pageItems());
    isAutomatic = true;
    hadItems = box !== null;
    look(box ? fitViewport(box, w, h, INSETS, minZoom, LARGEST_ZOOM) : fitWorld(view(), w, h));
  };
  const byHand = (work: () => void) => {
    isAutomatic = false;
    work();
  };
  const refit = (isOtherPage: boolean) => {
    const { w, h } = size();
    if (control.isHeld() || w === 0 || h === 0) return;
    const items = pageItems();
    const isNew = !hadItems && items.length > 0;
    const isAway = !contentFullyVisible(items, view(), w, h);
    if (isOtherPage || (isAutomatic && (isNew || isAway))) fitNotes();
  };

  control.setApi({
    fitNotes,
    fitWhole: () => byHand(() => look(fitWorld(view(), size().w, size().h))),
    zoom: (factor) => byHand(() => zoomBy(factor)),
    pan: (dx, dy) =>
      byHand(() => {
        const { x, y, z } = view();
        look({ x: x + (dx * size().w) / z, y: y + (dy * size().h) / z, z });
      }),
  });
  return {
    fitNotes,
    follow: (state: BoardStoreState, before: BoardStoreState) => {
      const isOtherPage = state.pageId !== before.pageId;
      if (!isOtherPage && state.items === before.items) return;
      clearTimeout(timer);
      timer = setTimeout(refit, isOtherPage ? AFTER_PAGE_MS : AFTER_CHANGE_MS, isOtherPage);
    },
    stop: () => {
      clearTimeout(timer);
      control.setApi(null);
    },
  };
}
