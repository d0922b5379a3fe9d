/**
 * Drawing on a presented page: what a pen, a finger or the mouse does becomes messages, which whoever shows the page applies.
 * Followers see a stroke while it grows; the whole of it comes once more at its end, since those before may have been lost.
 */
import { type PointerEvent, useEffect, useState } from 'react';
import type { SlideMark } from '#shared/rules/marks.ts';
import { createStore } from '#web/foundation/store.ts';
import { cornersTo, type Drawn, newMark, newMarkId } from '../../slides/new-marks.ts';
import { createPinch } from '../../slides/pinch.ts';
import { hitMark, isTinyShape, PointBatch } from '../../slides/slide-marks.ts';
import { type At, type PageSize, type Spot, spotOn } from '../../slides/spots.ts';
import type { ZoomView } from './zoom-view.ts';

export type SlideInkTool = Drawn | 'eraser' | 'laser';

export type SlideInkMessage = { slide: number } & (
  | ({ t: 'ink' } & Omit<SlideMark, 'shape'>)
  | { t: 'mark'; mark: SlideMark }
  | { t: 'erase'; ids: string[] }
  | { t: 'laser'; x: number | null; y: number | null }
);

/** `fast` ones may be lost; `passing` ones arrive, and are not what stays. */
type SlideInkNews = 'fast' | 'passing' | 'lasting';

/** Whose marks these are, where they go, and how they are made. It stays the same for as long as the surface is there. */
export type SlideInkPlace = {
  tell: (message: SlideInkMessage, news: SlideInkNews) => void;
  marksOn: (slide: number) => readonly SlideMark[];
  /** Numbers in a mark's `pts`. A longer stroke goes on as another mark. */
  longestStroke: number;
  /** Of the page's units, behind the point. */
  digits: number;
  /** A shape stays whose pointer the browser took away. */
  keepsLostShapes?: boolean;
  /** The laser's dot shows under the hand at once, not only where whoever is told of it shows it. */
  showsLaser?: boolean;
  /** Two fingers look closer. `isOver`: they have gone. */
  onZoom?: (view: ZoomView | null, isOver: boolean) => void;
  /** The laser pointer was moved to the left (1) or to the right (-1), as one turns a page. */
  onSwipe?: (step: 1 | -1) => void;
};

export type SlideInkSurface = {
  /** What one draws with; null while nobody draws. */
  ink: { tool: SlideInkTool; color: string } | null;
  /** The page that shows, from 0, and its size in its own units. */
  slide: number;
  page: PageSize | null;
  /** The part of the page that shows now. */
  view?: ZoomView | null;
  /** That of the `SlideView`. */
  frame: () => Element | null;
};

/** What one sees of one's own hand, before it is anywhere else. */
export type InHand = { mark: SlideMark | null; laser: { x: number; y: number } | null };

const INK_EVERY_MS = 50;
const SHAPE_EVERY_MS = 80;
const LASER_EVERY_MS = 40;
/** In pixels of the screen. */
const LEAST_STEP = 0.75;
const ERASER_REACH = 8;
/** The hand that holds a pen rests on the screen before and after it. */
const PALM_MS = 1500;
/** A slow one points at something. */
const SWIPE = { pixels: 50, ms: 300 };
const NOTHING: InHand = { mark: null, laser: null };

type Gesture = { pointerId: number; isTouch: boolean; slide: number; spotOf: (at: At) => Spot | null } & (
  | { kind: 'stroke'; mark: SlideMark; batch: PointBatch }
  | { kind: 'shape'; mark: SlideMark; toldAt: number | null; unit: number }
  | { kind: 'erase'; ids: Set<string>; last: Spot }
  | { kind: 'laser'; toldAt: number; from: { x: number; at: number } }
);

/** `inHand` changes with every move, so whoever shows it watches it by itself. */
export function useSlideInk(place: SlideInkPlace, surface: SlideInkSurface) {
  const [inHand] = useState(() => createStore(NOTHING));
  const [pen] = useState(() => createSlideInk(place, inHand.set));
  const { slide, ink } = surface;
  const tool = ink?.tool;
  // Gone altogether, no half a shape is left behind.
  useEffect(() => () => pen.end(false), [pen]);
  // A stroke ends on the page where it began, and with the tool that began it.
  // oxlint-disable-next-line react/exhaustive-effect-dependencies -- another page or tool is what ends it
  useEffect(() => () => pen.end(true), [pen, slide, tool]);
  return {
    inHand,
    handlers: {
      onPointerDown: (event: PointerEvent) => pen.down(event, surface),
      onPointerMove: pen.move,
      onPointerUp: pen.up,
      onPointerCancel: (event: PointerEvent) => pen.lose(event, false),
      onLostPointerCapture: (event: PointerEvent) => pen.lose(event, place.keepsLostShapes === true),
    },
  };
}

export function createSlideInk(place: SlideInkPlace, show: (inHand: InHand) => void) {
  const { tell, marksOn, longestStroke, digits, onZoom, onSwipe } = place;
  let gesture: Gesture | null = null;
  let inkTimer: ReturnType<typeof setTimeout> | undefined;
  let penAt = Number.NEGATIVE_INFINITY;
  const pinch = onZoom && createPinch(onZoom);

  const showMark = (mark: SlideMark) => show({ mark: { ...mark, pts: [...mark.pts] }, laser: null });
  const showLaser = ({ x, y }: Spot) => place.showsLaser && show({ mark: null, laser: { x, y } });

  function tellInk(): void {
    clearTimeout(inkTimer);
    inkTimer = undefined;
    if (gesture?.kind !== 'stroke' || gesture.batch.size === 0) return;
    const { slide, batch, mark } = gesture;
    const { id, color, width, alpha } = mark;
    tell({ t: 'ink', slide, id, color, width, alpha, pts: batch.flush() }, 'fast');
  }
  const tellInkSoon = () => {
    inkTimer ??= setTimeout(tellInk, INK_EVERY_MS);
  };

  /** Also what lies between two moves: a quick hand is told of only now and then. */
  function eraseTo(spot: Spot): void {
    if (gesture?.kind !== 'erase') return;
    const { slide, ids, last } = gesture;
    const reach = ERASER_REACH * spot.unit;
    const [wide, high] = [spot.x - last.x, spot.y - last.y];
    const steps = Math.max(1, Math.ceil(Math.hypot(wide, high) / reach));
    const spots = Array.from({ length: steps }, (_, step) => (step + 1) / steps).map((part) => ({
      x: last.x + part * wide,
      y: last.y + part * high,
    }));
    gesture.last = spot;
    const touched = marksOn(slide)
      .filter((mark) => !ids.has(mark.id) && spots.some(({ x, y }) => hitMark(mark, x, y, reach)))
      .map(({ id }) => id);
    if (touched.length === 0) return;
    for (const id of touched) ids.add(id);
    tell({ t: 'erase', slide, ids: touched }, 'lasting');
  }

  function down(event: PointerEvent, surface: SlideInkSurface): void {
    const { ink, slide, page, frame, view = null } = surface;
    const { pointerId, pointerType, button, timeStamp } = event;
    const isTouch = pointerType === 'touch';
    if (pointerType === 'pen') {
      penAt = timeStamp;
      liftHand();
    }
    const isPalm = isTouch && (timeStamp - penAt < PALM_MS || gesture?.isTouch === false);
    if (!ink || !page || isPalm || (pointerType === 'mouse' && button !== 0)) return;
    if (isTouch && pinch?.down(event, { page, view, frame })) {
      capture(event);
      drop();
      return;
    }
    if (gesture) return;
    const spotOf = (at: At) => spotOn(frame(), page, at, digits);
    const spot = spotOf(event);
    if (!spot) return;
    capture(event);
    const { x, y, unit } = spot;
    const its = { pointerId, isTouch, slide, spotOf };
    const { tool, color } = ink;
    if (tool === 'laser') {
      gesture = { ...its, kind: 'laser', toldAt: timeStamp, from: { x: event.clientX, at: timeStamp } };
      showLaser(spot);
      tell({ t: 'laser', slide, x, y }, 'fast');
    } else if (tool === 'eraser') {
      gesture = { ...its, kind: 'erase', ids: new Set(), last: spot };
      eraseTo(spot);
    } else {
      const mark = newMark(tool, { color, pageWidth: page.w, digits, x, y });
      if (mark.shape) gesture = { ...its, kind: 'shape', mark, toldAt: null, unit };
      else {
        gesture = { ...its, kind: 'stroke', mark, batch: new PointBatch() };
        gesture.batch.add(x, y);
        // Everybody sees at once where somebody points.
        tellInk();
      }
      showMark(mark);
    }
  }

  function move(event: PointerEvent): void {
    // Also while it only comes near.
    if (event.pointerType === 'pen') penAt = event.timeStamp;
    if (pinch?.move(event) || gesture?.pointerId !== event.pointerId) return;
    if (gesture.kind === 'stroke') {
      extend(gesture, event);
      return;
    }
    const spot = gesture.spotOf(event);
    if (!spot) return;
    const { x, y, unit } = spot;
    const { slide } = gesture;
    if (gesture.kind === 'erase') eraseTo(spot);
    else if (gesture.kind === 'laser') {
      showLaser(spot);
      if (event.timeStamp - gesture.toldAt < LASER_EVERY_MS) return;
      gesture.toldAt = event.timeStamp;
      tell({ t: 'laser', slide, x, y }, 'fast');
    } else {
      const mark = { ...gesture.mark, pts: cornersTo(gesture.mark, { x, y }, event.shiftKey, digits) };
      const isDue = gesture.toldAt === null || event.timeStamp - gesture.toldAt >= SHAPE_EVERY_MS;
      gesture = { ...gesture, mark, unit, toldAt: isDue ? event.timeStamp : gesture.toldAt };
      showMark(mark);
      if (isDue) tell({ t: 'mark', slide, mark }, 'passing');
    }
  }

  /** A browser tells of a pointer once a frame; in between it may have gone a long way round. */
  function extend(stroke: Gesture & { kind: 'stroke' }, { nativeEvent }: PointerEvent): void {
    const passed = nativeEvent.getCoalescedEvents?.() ?? [];
    const { mark, batch, slide } = stroke;
    for (const at of passed.length > 0 ? passed : [nativeEvent]) {
      const spot = stroke.spotOf(at);
      if (!spot) continue;
      const { x, y, unit } = spot;
      const [lastX = 0, lastY = 0] = mark.pts.slice(-2);
      if (Math.hypot(x - lastX, y - lastY) < LEAST_STEP * unit) continue;
      mark.pts.push(x, y);
      batch.add(x, y);
      if (mark.pts.length < longestStroke) continue;
      tellInk();
      const next = { ...mark, id: newMarkId(), pts: [x, y] };
      const nextBatch = new PointBatch();
      nextBatch.add(x, y);
      gesture = { ...stroke, mark: next, batch: nextBatch };
      tell({ t: 'mark', slide, mark }, 'lasting');
      break;
    }
    if (gesture?.kind === 'stroke') showMark(gesture.mark);
    tellInkSoon();
  }

  /** `isWhole`: nobody has called it off. A stroke stays either way. */
  function end(isWhole: boolean): void {
    tellInk();
    const ended = gesture;
    gesture = null;
    if (!ended) return;
    const { slide, kind } = ended;
    if (kind === 'laser') tell({ t: 'laser', slide, x: null, y: null }, 'fast');
    if (kind === 'stroke' || kind === 'shape') {
      const { mark } = ended;
      const isKept = kind === 'stroke' || (isWhole && !isTinyShape(mark, ended.unit));
      if (isKept) tell({ t: 'mark', slide, mark }, 'lasting');
      else if (ended.toldAt !== null) tell({ t: 'erase', slide, ids: [mark.id] }, 'passing');
    }
    show(NOTHING);
  }

  /** What was begun is forgotten, here and for everybody. */
  function drop(): void {
    const dropped = gesture;
    if (dropped?.kind !== 'stroke') {
      end(false);
      return;
    }
    clearTimeout(inkTimer);
    inkTimer = undefined;
    gesture = null;
    tell({ t: 'erase', slide: dropped.slide, ids: [dropped.mark.id] }, 'passing');
    show(NOTHING);
  }

  /** A pen takes the place of the hand that lies beside it, whatever that seemed to do. */
  function liftHand(): void {
    if (gesture?.isTouch) drop();
    pinch?.forget();
  }

  return {
    down,
    move,
    up: (event: PointerEvent) => {
      const { pointerId, clientX, timeStamp } = event;
      if (event.pointerType === 'pen') penAt = timeStamp;
      if (pinch?.up(pointerId) || gesture?.pointerId !== pointerId) return;
      const from = gesture.kind === 'laser' ? gesture.from : null;
      end(true);
      const way = from ? clientX - from.x : 0;
      if (from && Math.abs(way) > SWIPE.pixels && timeStamp - from.at <= SWIPE.ms)
        onSwipe?.(way < 0 ? 1 : -1);
    },
    /** The browser took the pointer away. */
    lose: ({ pointerId }: Pick<PointerEvent, 'pointerId'>, isWhole: boolean) => {
      if (!pinch?.up(pointerId) && gesture?.pointerId === pointerId) end(isWhole);
    },
    end,
  };
}

function capture({ currentTarget, pointerId }: PointerEvent): void {
  try {
    currentTarget.setPointerCapture(pointerId);
  } catch {
    // It has left again already.
  }
}
