/**
 * Drawing on a presented page: what a pen, a finger or the mouse does becomes messages, which whoever shows the page applies.
 * Followers see a stroke while it grows; the whole of it comes once more at its end, since those before may have been lost.
 */
import { type PointerEvent, useEffect, useState } from 'react';
import type { SlideMark } from '#shared/rules/marks.ts';
import { clamp } from '../../clamp.ts';
import { hitMark, isTinyShape, PointBatch } from './slide-marks.ts';

export type SlideInkTool = 'pen' | 'highlight' | 'eraser' | 'laser' | NonNullable<SlideMark['shape']>;

export type SlideInkMessage = { slide: number } & (
  | ({ t: 'ink' } & Omit<SlideMark, 'shape'>)
  | { t: 'mark'; mark: SlideMark }
  | { t: 'erase'; ids: string[] }
  | { t: 'laser'; x: number | null; y: number | null }
);

/** Whose marks these are, and where they go. It stays the same for as long as the surface is there. */
export type SlideInkPlace = {
  /** Reliable ones arrive in their order; the others are fast, and may be lost. */
  tell: (message: SlideInkMessage, isReliable: boolean) => void;
  marksOn: (slide: number) => readonly SlideMark[];
  /** Numbers in a mark's `pts`. A longer stroke goes on as another mark. */
  longestStroke: number;
};

export type SlideInkSurface = {
  /** What one draws with; null while nobody draws. */
  ink: { tool: SlideInkTool; color: string } | null;
  /** The page that shows, from 0, and its size in its own units. */
  slide: number;
  page: { w: number; h: number } | null;
  /** The element that covers exactly the page. */
  frame: () => Element | null;
};

const INK_EVERY_MS = 50;
const SHAPE_EVERY_MS = 80;
const LASER_EVERY_MS = 40;
/** In pixels of the screen. */
const LEAST_STEP = 0.75;
const ERASER_REACH = 8;
/** The hand that holds a pen rests on the screen before and after it. */
const PALM_MS = 1500;
const HIGHLIGHT = { width: 4, alpha: 0.35 };
/** Nobody takes a wider line, which only a very wide picture asks for. */
const WIDEST = 200;

type Gesture = { pointerId: number; isTouch: boolean; slide: number; spotOf: (at: At) => Spot | null } & (
  | { kind: 'stroke'; mark: SlideMark; batch: PointBatch }
  | { kind: 'shape'; mark: SlideMark; toldAt: number | null; unit: number }
  | { kind: 'erase'; ids: Set<string> }
  | { kind: 'laser'; toldAt: number }
);
type At = { clientX: number; clientY: number };
/** `unit`: so much of the page lies under a pixel of the screen. */
type Spot = { x: number; y: number; unit: number };

/** `drawing`: the mark that is being drawn. `drop` forgets it, here and for everybody. */
export function useSlideInk(place: SlideInkPlace, surface: SlideInkSurface) {
  const [drawing, setDrawing] = useState<SlideMark | null>(null);
  const [pen] = useState(() => createSlideInk(place, setDrawing));
  const { slide, ink } = surface;
  const tool = ink?.tool;
  // Gone altogether, no half a shape is left behind.
  useEffect(() => () => pen.end(false), [pen]);
  // A stroke ends on the page where it began, and with the tool that began it.
  // oxlint-disable-next-line react/exhaustive-effect-dependencies -- another page or tool is what ends it
  useEffect(() => () => pen.end(true), [pen, slide, tool]);
  const end = (isWhole: boolean) => (event: PointerEvent) => pen.up(event, isWhole);
  return {
    drawing,
    drop: pen.drop,
    handlers: {
      onPointerDown: (event: PointerEvent) => pen.down(event, surface),
      onPointerMove: (event: PointerEvent) => pen.move(event),
      onPointerUp: end(true),
      onPointerCancel: end(false),
      onLostPointerCapture: end(false),
    },
  };
}

export function createSlideInk(
  { tell, marksOn, longestStroke }: SlideInkPlace,
  onDrawing: (mark: SlideMark | null) => void,
) {
  let gesture: Gesture | null = null;
  let inkTimer: ReturnType<typeof setTimeout> | undefined;
  let penAt = Number.NEGATIVE_INFINITY;

  const show = (mark: SlideMark) => onDrawing({ ...mark, pts: [...mark.pts] });

  function tellInk(): void {
    clearTimeout(inkTimer);
    inkTimer = undefined;
    if (gesture?.kind !== 'stroke' || gesture.batch.size === 0) return;
    const { slide, batch, mark } = gesture;
    const { id, color, width, alpha } = mark;
    tell({ t: 'ink', slide, id, color, width, alpha, pts: batch.flush() }, false);
  }
  const tellInkSoon = () => {
    inkTimer ??= setTimeout(tellInk, INK_EVERY_MS);
  };

  function eraseAt(spot: Spot | null): void {
    if (!spot || gesture?.kind !== 'erase') return;
    const { slide, ids } = gesture;
    const reach = ERASER_REACH * spot.unit;
    const touched = marksOn(slide)
      .filter((mark) => !ids.has(mark.id) && hitMark(mark, spot.x, spot.y, reach))
      .map(({ id }) => id);
    if (touched.length === 0) return;
    for (const id of touched) ids.add(id);
    tell({ t: 'erase', slide, ids: touched }, true);
  }

  function down(event: PointerEvent, { ink, slide, page, frame }: SlideInkSurface): void {
    const { pointerId, pointerType, button, timeStamp, currentTarget } = event;
    const isTouch = pointerType === 'touch';
    if (pointerType === 'pen') {
      penAt = timeStamp;
      if (gesture?.isTouch) drop();
    }
    const isPalm = isTouch && timeStamp - penAt < PALM_MS;
    if (!ink || !page || gesture || isPalm || (pointerType === 'mouse' && button !== 0)) return;
    const spotOf = (at: At) => spotOn(frame(), page, at);
    const spot = spotOf(event);
    if (!spot) return;
    try {
      currentTarget.setPointerCapture(pointerId);
    } catch {
      // It has left again already.
    }
    const { x, y, unit } = spot;
    const its = { pointerId, isTouch, slide, spotOf };
    const { tool, color } = ink;
    if (tool === 'laser') {
      gesture = { ...its, kind: 'laser', toldAt: timeStamp };
      tell({ t: 'laser', slide, x, y }, false);
    } else if (tool === 'eraser') {
      gesture = { ...its, kind: 'erase', ids: new Set() };
      eraseAt(spot);
    } else {
      const mark = newMark(tool, color, page.w, x, y);
      if (mark.shape) gesture = { ...its, kind: 'shape', mark, toldAt: null, unit };
      else {
        gesture = { ...its, kind: 'stroke', mark, batch: new PointBatch() };
        gesture.batch.add(x, y);
        // Everybody sees at once where somebody points.
        tellInk();
      }
      show(mark);
    }
  }

  function move(event: PointerEvent): void {
    if (gesture?.pointerId !== event.pointerId) return;
    if (event.pointerType === 'pen') penAt = event.timeStamp;
    if (gesture.kind === 'stroke') {
      extend(gesture, event);
      return;
    }
    const spot = gesture.spotOf(event);
    if (!spot) return;
    const { x, y, unit } = spot;
    const { slide } = gesture;
    if (gesture.kind === 'erase') eraseAt(spot);
    else if (gesture.kind === 'laser') {
      if (event.timeStamp - gesture.toldAt < LASER_EVERY_MS) return;
      gesture.toldAt = event.timeStamp;
      tell({ t: 'laser', slide, x, y }, false);
    } else {
      const mark = { ...gesture.mark, pts: cornersTo(gesture.mark, x, y, event.shiftKey) };
      const isDue = gesture.toldAt === null || event.timeStamp - gesture.toldAt >= SHAPE_EVERY_MS;
      gesture = { ...gesture, mark, unit, toldAt: isDue ? event.timeStamp : gesture.toldAt };
      show(mark);
      if (isDue) tell({ t: 'mark', slide, mark }, true);
    }
  }

  /** A browser tells of a pointer once a frame; in between it may have gone a long way round. */
  function extend(stroke: Gesture & { kind: 'stroke' }, { nativeEvent }: PointerEvent): void {
    const between = nativeEvent.getCoalescedEvents?.() ?? [];
    const { mark, batch } = stroke;
    for (const sample of between.length > 0 ? between : [nativeEvent]) {
      const spot = stroke.spotOf(sample);
      if (!spot) continue;
      const { x, y, unit } = spot;
      const [lastX = x, lastY = y] = mark.pts.slice(-2);
      if (Math.hypot(x - lastX, y - lastY) < LEAST_STEP * unit) continue;
      mark.pts.push(x, y);
      batch.add(x, y);
      if (mark.pts.length < longestStroke) continue;
      tellInk();
      const next = { ...mark, id: newMarkId(), pts: [x, y] };
      const nextBatch = new PointBatch();
      nextBatch.add(x, y);
      gesture = { ...stroke, mark: next, batch: nextBatch };
      tell({ t: 'mark', slide: stroke.slide, mark }, true);
      break;
    }
    if (gesture?.kind === 'stroke') show(gesture.mark);
    tellInkSoon();
  }

  /** `isWhole`: nobody has called it off. A stroke stays either way. */
  function end(isWhole: boolean): void {
    tellInk();
    const ended = gesture;
    gesture = null;
    if (!ended) return;
    const { slide, kind } = ended;
    if (kind === 'laser') tell({ t: 'laser', slide, x: null, y: null }, false);
    if (kind !== 'stroke' && kind !== 'shape') return;
    const { mark } = ended;
    const isKept = kind === 'stroke' || (isWhole && !isTinyShape(mark, ended.unit));
    if (isKept) tell({ t: 'mark', slide, mark }, true);
    else if (ended.toldAt !== null) tell({ t: 'erase', slide, ids: [mark.id] }, true);
    onDrawing(null);
  }

  function drop(): void {
    const dropped = gesture;
    if (dropped?.kind !== 'stroke') {
      end(false);
      return;
    }
    clearTimeout(inkTimer);
    inkTimer = undefined;
    gesture = null;
    tell({ t: 'erase', slide: dropped.slide, ids: [dropped.mark.id] }, true);
    onDrawing(null);
  }

  return {
    down,
    move,
    up: ({ pointerId }: Pick<PointerEvent, 'pointerId'>, isWhole: boolean) => {
      if (gesture?.pointerId === pointerId) end(isWhole);
    },
    end,
    drop,
  };
}

const tenth = (value: number) => Math.round(value * 10) / 10;

function spotOn(
  frame: Element | null,
  { w, h }: { w: number; h: number },
  { clientX, clientY }: At,
): Spot | null {
  const box = frame?.getBoundingClientRect();
  if (!box || box.width === 0 || box.height === 0) return null;
  const { left, top, width, height } = box;
  return {
    x: tenth(clamp(((clientX - left) / width) * w, 0, w)),
    y: tenth(clamp(((clientY - top) / height) * h, 0, h)),
    unit: w / width,
  };
}

type Drawn = Exclude<SlideInkTool, 'eraser' | 'laser'>;

function newMark(tool: Drawn, color: string, pageWidth: number, x: number, y: number): SlideMark {
  const line = clamp(tenth((3 * pageWidth) / 1000), 0.1, WIDEST / HIGHLIGHT.width);
  const stroke = { id: newMarkId(), color, width: line, alpha: 1, pts: [x, y] };
  if (tool === 'pen') return stroke;
  if (tool === 'highlight')
    return { ...stroke, width: tenth(HIGHLIGHT.width * line), alpha: HIGHLIGHT.alpha };
  return { ...stroke, pts: [x, y, x, y], shape: tool };
}

/** The time keeps marks apart from earlier ones, the rest those of the same moment from each other. */
const newMarkId = (): string =>
  `i${Date.now().toString(36)}${Math.random().toString(36).slice(2, 7).padEnd(5, '0')}`;

/** Where a shape reaches whose second corner is at the pointer. `isEven`: as square, round or straight as can be. */
function cornersTo({ shape, pts }: SlideMark, x: number, y: number, isEven: boolean): number[] {
  const [x1 = 0, y1 = 0] = pts;
  const [dx, dy] = [x - x1, y - y1];
  if (!isEven) return [x1, y1, x, y];
  if (shape === 'rect' || shape === 'ellipse') {
    const side = Math.max(Math.abs(dx), Math.abs(dy));
    return [x1, y1, tenth(x1 + side * (dx < 0 ? -1 : 1)), tenth(y1 + side * (dy < 0 ? -1 : 1))];
  }
  const step = Math.PI / 4;
  const angle = Math.round(Math.atan2(dy, dx) / step) * step;
  const length = Math.hypot(dx, dy);
  return [x1, y1, tenth(x1 + length * Math.cos(angle)), tenth(y1 + length * Math.sin(angle))];
}
