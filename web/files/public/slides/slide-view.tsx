import {
  memo,
  type ReactNode,
  type Ref,
  type RefObject,
  useCallback,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import type { SlideMark } from '#shared/rules/marks.ts';
import { classes } from '#web/foundation/look/classes.ts';
import type { Readable } from '#web/foundation/store.ts';
import { Spinner } from '#web/foundation/ui/loading.tsx';
import { translate } from '#web/foundation/words.ts';
import { drawingScale, emptyCanvas } from '../../pages/draw-pages.ts';
import type { PageSource } from '../../pages/page-source.ts';
import { markPath } from '../../slides/slide-marks.ts';
import type { PdfPages } from '../pages/pdf.ts';
import type { InHand } from './slide-ink.ts';
import style from './slide-view.module.css';
import type { ZoomView } from './zoom-view.ts';

export const MAX_SLIDE_PIXELS = 16_000_000;

type Size = { w: number; h: number };

type Shown = {
  /** Later ones lie on top. */
  marks?: readonly SlideMark[];
  /** Where a red dot points, in the page's units. */
  laser?: { x: number; y: number } | null | undefined;
  /** What somebody draws here right now: it lies over the marks, and the rest stays as it is while it grows. */
  inHand?: Readable<InHand> | undefined;
  /** What the page is called. */
  label: string;
  className?: string | undefined;
  /** The element that covers the page as far as it shows. Its first child is the layer that `view` moves. */
  frame?: Ref<HTMLDivElement>;
};

type SlideViewProps = Shown & {
  doc: PdfPages;
  /** From 0. */
  index: number;
  /** Nothing shows but black. */
  black?: boolean;
  /** In the page's units; without it the whole page shows. */
  view?: ZoomView | null | undefined;
  /** How many times larger it shows because of what lies around it. It is drawn that much sharper. */
  closeness?: number;
};

const NO_MARKS: readonly SlideMark[] = [];

/** A page of a PDF, as large as there is room for it and as sharp as the screen. */
export function SlideView({
  doc,
  index,
  black = false,
  view,
  closeness = 1,
  marks = NO_MARKS,
  laser,
  inHand,
  ...shown
}: SlideViewProps) {
  const page = usePage(doc, index);
  const source = page ?? doc.at(0);
  const place = useFitted(source);
  const paper = useRef<HTMLDivElement>(null);
  const zoom = view && view.z > 1 ? view : null;
  const sharpness = Math.min(4, Math.ceil(2 * closeness * (zoom?.z ?? 1)) / 2);
  const drawn = useDrawnPage(paper, page, place.width, sharpness);
  const state = page === null ? 'failed' : drawn;
  if (!source) return null;
  const isDrawn = state === 'drawn' && !black;
  return (
    <Framed
      {...shown}
      page={source}
      place={place}
      view={zoom}
      marks={isDrawn ? marks : NO_MARKS}
      laser={isDrawn ? laser : null}
      inHand={isDrawn ? inHand : undefined}
    >
      <div
        ref={paper}
        role="img"
        aria-label={shown.label}
        aria-hidden={black}
        className={classes(style.paper, state === 'drawing' && style.before)}
      />
      {state === 'drawing' && (
        <div className={style.waiting}>
          <Spinner />
        </div>
      )}
      {state === 'failed' && (
        <p role="alert" className={style.failed}>
          {translate('This page could not be shown.')}
        </p>
      )}
      {black && <div className={style.black} />}
    </Framed>
  );
}

/** A page of a PDF once it was read; null when it cannot be. Until then the one before stays. */
export function usePage(doc: PdfPages | null, index: number): PageSource | null | undefined {
  const [failed, setFailed] = useState<number>();
  const [, setRead] = useState<PageSource>();
  const page = doc?.at(index);
  const isKnown = page !== undefined;
  useEffect(() => {
    if (!doc || isKnown) return undefined;
    let isWanted = true;
    doc.read(index).then(
      (read) => isWanted && setRead(read),
      () => isWanted && setFailed(index),
    );
    return () => {
      isWanted = false;
    };
  }, [doc, index, isKnown]);
  return failed === index ? null : page;
}

/** A picture in the place of a page. Its units are its pixels. */
export function PictureSlide({ bitmap, marks = NO_MARKS, ...shown }: Shown & { bitmap: ImageBitmap }) {
  const { width: w, height: h } = bitmap;
  const place = useFitted({ w, h });
  const draw = useCallback(
    (canvas: HTMLCanvasElement) => {
      Object.assign(canvas, { width: bitmap.width, height: bitmap.height });
      canvas.getContext('2d')?.drawImage(bitmap, 0, 0);
      return () => emptyCanvas(canvas);
    },
    [bitmap],
  );
  return (
    <Framed {...shown} page={{ w, h }} place={place} marks={marks}>
      <div className={style.paper}>
        <canvas ref={draw} role="img" aria-label={shown.label} />
      </div>
    </Framed>
  );
}

type FramedProps = Omit<Shown, 'label'> & {
  page: Size;
  place: Fitted;
  view?: ZoomView | null;
  marks: readonly SlideMark[];
  children: ReactNode;
};

function Framed({
  page: { w, h },
  place,
  view,
  marks,
  laser,
  inHand,
  className,
  frame,
  children,
}: FramedProps) {
  const { x, y, z } = view ?? { x: 0, y: 0, z: 1 };
  const transform = `scale(${z}) translate(${(-100 * x) / w}%, ${(-100 * y) / h}%)`;
  const sheet = { viewBox: `0 0 ${w} ${h}`, preserveAspectRatio: 'none' };
  const dot = w / 120 / z;
  return (
    <div ref={place.ref} className={classes(style.box, className)}>
      <div ref={frame} className={style.frame} style={{ width: place.width, height: place.height }}>
        <div className={style.layer} style={view ? { transform } : undefined}>
          {children}
          <svg {...sheet} aria-hidden="true">
            {marks.map((mark) => (
              <MarkLine key={mark.id} mark={mark} />
            ))}
            {laser && <circle cx={laser.x} cy={laser.y} r={dot} className={style.laser} />}
          </svg>
          {inHand && (
            <svg {...sheet} aria-hidden="true" className={style.inHand}>
              <HandLines inHand={inHand} dot={dot} />
            </svg>
          )}
        </div>
      </div>
    </div>
  );
}

/** Not through React: it changes with every move of the hand. */
function HandLines({ inHand, dot }: { inHand: Readable<InHand>; dot: number }) {
  const line = useRef<SVGPathElement>(null);
  const point = useRef<SVGCircleElement>(null);
  useLayoutEffect(() => {
    const show = () => {
      const { mark, laser } = inHand.get();
      setAttributes(line.current, {
        d: mark && markPath(mark),
        stroke: mark?.color,
        'stroke-width': mark?.width,
        'stroke-opacity': mark?.alpha,
      });
      setAttributes(point.current, { cx: laser?.x, cy: laser?.y, r: laser && dot });
    };
    show();
    return inHand.subscribe(show);
  }, [inHand, dot]);
  return (
    <>
      <path ref={line} fill="none" strokeLinecap="round" strokeLinejoin="round" />
      <circle ref={point} className={style.laser} />
    </>
  );
}

function setAttributes(
  element: Element | null,
  attributes: Readonly<Record<string, string | number | null | undefined>>,
): void {
  for (const [name, value] of Object.entries(attributes)) {
    if (value === null || value === undefined) element?.removeAttribute(name);
    else if (element?.getAttribute(name) !== String(value)) element?.setAttribute(name, String(value));
  }
}

/** Kept as long as the mark stays as it is: whoever draws sends something twenty times a second. */
const MarkLine = memo(
  function MarkLine({ mark }: { mark: SlideMark }) {
    return (
      <path
        d={markPath(mark)}
        fill="none"
        stroke={mark.color}
        strokeWidth={mark.width}
        strokeOpacity={mark.alpha}
        strokeLinecap="round"
        strokeLinejoin="round"
      />
    );
  },
  ({ mark: one }, { mark: other }) => one === other || isSame(one, other),
);

const isSame = (one: SlideMark, other: SlideMark): boolean =>
  one.color === other.color &&
  one.width === other.width &&
  one.alpha === other.alpha &&
  one.shape === other.shape &&
  one.pts.length === other.pts.length &&
  one.pts.every((value, at) => value === other.pts[at]);

/** As large as the box allows. */
export function fitInto(w: number, h: number, boxW: number, boxH: number): Size {
  if (boxW <= 0 || boxH <= 0) return { w: 0, h: 0 };
  const aspect = w / h;
  return boxW / boxH > aspect ? { w: boxH * aspect, h: boxH } : { w: boxW, h: boxW / aspect };
}

type Fitted = { ref: (box: HTMLDivElement) => () => void; width: number; height: number };

/** How large a page shows in the box that gets the `ref`, in whole pixels. */
function useFitted(page: Size | undefined): Fitted {
  const [{ boxW, boxH }, setBox] = useState({ boxW: 0, boxH: 0 });
  const ref = useCallback((box: HTMLDivElement) => {
    const measure = () => setBox({ boxW: box.clientWidth, boxH: box.clientHeight });
    const sizes = new ResizeObserver(measure);
    sizes.observe(box);
    measure();
    return () => sizes.disconnect();
  }, []);
  const { w, h } = page ? fitInto(page.w, page.h, boxW, boxH) : { w: 0, h: 0 };
  return { ref, width: Math.round(w), height: Math.round(h) };
}

/** Draws the page aside and puts it onto the paper when it is whole. Until then the paper shows what it showed before. */
function useDrawnPage(
  paper: RefObject<HTMLDivElement | null>,
  source: PageSource | null | undefined,
  width: number,
  sharpness: number,
): 'drawing' | 'drawn' | 'failed' {
  const [last, setLast] = useState<{ source: PageSource; isDrawn: boolean }>();
  useEffect(() => {
    if (!source || width === 0) return undefined;
    const scale = drawingScale(source, width * sharpness, MAX_SLIDE_PIXELS);
    const canvas = document.createElement('canvas');
    canvas.width = Math.max(1, Math.round(source.w * scale));
    canvas.height = Math.max(1, Math.round(source.h * scale));
    // The page reaches all edges: a part of a pixel would be a white line beside a dark slide.
    const task = source.draw(canvas, Math.max(canvas.width / source.w, canvas.height / source.h));
    let isOver = false;
    const end = (isDrawn: boolean) => {
      const isWanted = !isOver && paper.current !== null;
      isOver = true;
      if (isWanted && isDrawn) {
        const before = paper.current?.querySelector('canvas');
        paper.current?.replaceChildren(canvas);
        emptyCanvas(before);
      } else emptyCanvas(canvas);
      // What could not be drawn in another size stays as it was.
      if (isWanted) setLast((known) => (isDrawn || known?.source !== source ? { source, isDrawn } : known));
    };
    task.promise.then(
      () => end(true),
      () => end(false),
    );
    return () => {
      if (isOver) return;
      isOver = true;
      task.cancel();
    };
  }, [paper, source, width, sharpness]);
  useEffect(() => {
    const its = paper.current;
    return () => emptyCanvas(its?.querySelector('canvas'));
  }, [paper]);
  if (!source || last?.source !== source) return 'drawing';
  return last?.isDrawn ? 'drawn' : 'failed';
}
