/**
 * A scrolling column of pages: those of a PDF, a picture, slides. Only pages near the view are drawn, one at a time, and
 * a page that is far away gives its memory back. It zooms by keys, wheel, two fingers and double tap.
 */
import { translate } from '#web/foundation/words.ts';
import { clamp } from '../numbers.ts';
import { drawPages, type PageDrawings } from './draw-pages.ts';
import type { PageSource } from './page-source.ts';
import style from './page-stack.module.css';
import { type PinchPreview, watchZoomGestures } from './zoom-gestures.ts';

export type { PageSource } from './page-source.ts';

type PageStackOptions = {
  /** What a page is called, counted from 1. */
  label: (n: number, total: number) => string;
  /** How wide a page is at most where the whole width is in sight. */
  maxWidth?: number;
  /** Called once for each page: the caller may put a layer of its own into it. */
  overlay?: (page: HTMLElement, index: number) => void;
  onZoom?: (zoom: number) => void;
  doubleTap?: boolean;
};

export type PageStack = {
  /** Zooms about a point of the window, or about the middle of what is in sight. */
  zoomTo: (zoom: number, x?: number, y?: number) => void;
  /** 1: the page's whole width is in sight. */
  readonly zoom: number;
  /** Two fingers are zooming. */
  readonly pinching: boolean;
  destroy: () => void;
};

export const MOST_PAGE_ZOOM = 6;
const PAGE_GAP = 12;
const LEAST_WIDTH = 160;

export function createPageStack(
  host: HTMLElement,
  sources: readonly PageSource[],
  { label, maxWidth = 900, overlay, onZoom, doubleTap = false }: PageStackOptions,
): PageStack {
  const column = document.createElement('div');
  column.className = style.column ?? '';
  const pages = sources.map(({ w, h }, index) => {
    const page = document.createElement('div');
    page.className = style.page ?? '';
    page.style.aspectRatio = `${w} / ${h}`;
    overlay?.(page, index);
    column.append(page);
    return page;
  });
  let zoom = 1;
  let fitWidth = 0;

  function layOut(): void {
    column.style.setProperty('--page', `${fitWidth * zoom}px`);
    column.style.setProperty('--gap', `${PAGE_GAP * Math.sqrt(zoom)}px`);
  }
  const fit = () => Math.max(LEAST_WIDTH, Math.min(maxWidth, host.clientWidth - 16));

  fitWidth = fit();
  layOut();
  host.replaceChildren(column);
  const drawings: PageDrawings = drawPages(host, pages, sources, {
    label: (index) => label(index + 1, sources.length),
    width: () => fitWidth * zoom,
    makeFailure: () => {
      const words = document.createElement('p');
      words.className = style.failure ?? '';
      words.dir = 'auto';
      words.textContent = translate('This page could not be shown.');
      return words;
    },
  });

  const resizes = new ResizeObserver(() => {
    const width = fit();
    if (Math.abs(width - fitWidth) <= 1) return;
    fitWidth = width;
    layOut();
    drawings.redraw(150);
  });
  resizes.observe(host);

  function zoomTo(wanted: number, x?: number, y?: number): void {
    const view = host.getBoundingClientRect();
    const [atX, atY] = [x ?? view.left + view.width / 2, y ?? view.top + view.height / 2];
    // As two fingers show it at this moment.
    const page = pageAt(pages, atY);
    const before = page?.getBoundingClientRect();
    gestures.endPreview();
    const next = clamp(wanted, 1, MOST_PAGE_ZOOM);
    const hasChanged = next !== zoom;
    zoom = next;
    layOut();
    const after = page?.getBoundingClientRect();
    if (before && after) {
      // The same spot of the page lies under the point again.
      const [partX, partY] = [(atX - before.left) / before.width, (atY - before.top) / before.height];
      host.scrollBy({
        left: after.left + partX * after.width - atX,
        top: after.top + partY * after.height - atY,
        behavior: 'instant',
      });
    }
    if (hasChanged) onZoom?.(zoom);
    drawings.redraw(60);
  }

  const gestures: PinchPreview = watchZoomGestures(host, column, { zoom: () => zoom, zoomTo, doubleTap });
  return {
    zoomTo,
    get zoom() {
      return zoom;
    },
    get pinching() {
      return gestures.isPinching();
    },
    destroy: () => {
      resizes.disconnect();
      gestures.stop();
      drawings.stop();
    },
  };
}

/** The first page that reaches down to a height of the window, unless the one above it is nearer. */
function pageAt(pages: readonly HTMLElement[], y: number): HTMLElement | undefined {
  const found = pages.findIndex((page) => page.getBoundingClientRect().bottom >= y);
  const [above, below] = [pages.at(found < 0 ? -1 : Math.max(0, found - 1)), pages[found]];
  if (!above || !below) return above ?? below;
  const isAboveNearer = y - above.getBoundingClientRect().bottom < below.getBoundingClientRect().top - y;
  return isAboveNearer ? above : below;
}
