import type { DrawingTask, PageSource } from './page-source.ts';

export type PageDrawings = {
  /** Draws what is near and has another size now, after so many milliseconds. A newer call replaces an older one. */
  redraw: (delay: number) => void;
  stop: () => void;
};

type Page = {
  source: PageSource;
  element: HTMLElement;
  label: string;
  isNear: boolean;
  canvas?: HTMLCanvasElement;
  /** The width that its canvas was drawn for; 0: none. */
  drawnWidth: number;
  /** The width at which drawing failed. The next redraw tries it again. */
  failedWidth: number;
  /** Says so, as long as there is nothing else to see. */
  failure?: HTMLElement;
};

const MAX_PAGE_PIXELS = 12_000_000;
const MOST_DENSITY = 3;

type DrawnPages = {
  label: (index: number) => string;
  width: () => number;
  /** What stands on a page that cannot be drawn. */
  makeFailure: () => HTMLElement;
};

/** Keeps the pages near the view drawn. They are as wide as `width` says. */
export function drawPages(
  host: HTMLElement,
  elements: readonly HTMLElement[],
  sources: readonly PageSource[],
  { label, width, makeFailure }: DrawnPages,
): PageDrawings {
  const pages = new Map<Element, Page>();
  elements.forEach((element, index) => {
    const source = sources[index];
    if (source)
      pages.set(element, {
        source,
        element,
        label: label(index),
        isNear: false,
        drawnWidth: 0,
        failedWidth: 0,
      });
  });
  let timer: ReturnType<typeof setTimeout> | undefined;
  let current: { page: Page; width: number; task: DrawingTask } | undefined;
  let isStopped = false;
  /** The drawing that is underway: nobody needs it any more. */
  let isGivenUp = false;
  function giveUp(): void {
    isGivenUp = true;
    current?.task.cancel();
  }

  const isWanted = (page: Page) =>
    page.isNear && Math.abs(page.drawnWidth - width()) >= 1 && page.failedWidth !== width();

  function drawNext(): void {
    if (current || isStopped) return;
    const page = nearestTo(host, [...pages.values()].filter(isWanted));
    if (page) void draw(page);
  }

  async function draw(page: Page): Promise<void> {
    const { source, element } = page;
    const wanted = width();
    const canvas = document.createElement('canvas');
    const scale = drawingScale(source, wanted);
    canvas.width = Math.floor(source.w * scale);
    canvas.height = Math.floor(source.h * scale);
    try {
      isGivenUp = false;
      current = { page, width: wanted, task: source.draw(canvas, scale) };
      await current.task.promise;
      if (isStopped || !page.isNear) emptyCanvas(canvas);
      else {
        canvas.role = 'img';
        canvas.ariaLabel = page.label;
        if (page.canvas) page.canvas.replaceWith(canvas);
        else element.prepend(canvas);
        emptyCanvas(page.canvas);
        page.canvas = canvas;
        page.drawnWidth = wanted;
        page.failure?.remove();
      }
    } catch {
      // It keeps what it showed before.
      emptyCanvas(canvas);
      page.failedWidth = wanted;
      if (!page.canvas && !isGivenUp) {
        page.failure ??= makeFailure();
        element.append(page.failure);
      }
    }
    current = undefined;
    drawNext();
  }

  function release(page: Page): void {
    if (current?.page === page) giveUp();
    page.canvas?.remove();
    emptyCanvas(page.canvas);
    page.canvas = undefined;
    page.drawnWidth = 0;
  }

  function redraw(delay: number): void {
    clearTimeout(timer);
    timer = setTimeout(() => {
      for (const page of pages.values()) page.failedWidth = 0;
      if (current && current.width !== width()) giveUp();
      drawNext();
    }, delay);
  }

  const nearness = new IntersectionObserver(
    (changes) => {
      for (const { target, isIntersecting } of changes) {
        const page = pages.get(target);
        if (!page) continue;
        page.isNear = isIntersecting;
        if (!isIntersecting) release(page);
      }
      redraw(0);
    },
    { root: host, rootMargin: '100% 50%' },
  );
  for (const element of elements) nearness.observe(element);
  // The first one is what people wait for: it does not wait to be told where it is.
  const [first] = pages.values();
  if (first) first.isNear = true;
  drawNext();

  return {
    redraw,
    stop: () => {
      isStopped = true;
      clearTimeout(timer);
      nearness.disconnect();
      for (const page of pages.values()) release(page);
    },
  };
}

/** Pixels for each unit of the page: as sharp as the screen, as far as memory allows. */
export function drawingScale(
  { w, h }: Pick<PageSource, 'w' | 'h'>,
  width: number,
  mostPixels = MAX_PAGE_PIXELS,
): number {
  const scale = (width * Math.min(MOST_DENSITY, devicePixelRatio || 1)) / w;
  return Math.min(scale, Math.sqrt(mostPixels / (w * h)));
}

/** Browsers keep the pixels of a canvas for long after it is gone. */
export function emptyCanvas(canvas: HTMLCanvasElement | null | undefined): void {
  if (canvas) Object.assign(canvas, { width: 0, height: 0 });
}

/** People see the page in the middle first. */
function nearestTo(host: HTMLElement, pages: readonly Page[]): Page | undefined {
  const { top, height } = host.getBoundingClientRect();
  const middle = top + height / 2;
  const distance = ({ element }: Page) => {
    const { top, bottom } = element.getBoundingClientRect();
    return Math.max(top - middle, middle - bottom, 0);
  };
  return pages.toSorted((one, other) => distance(one) - distance(other))[0];
}
