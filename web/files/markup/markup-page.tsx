/*
 * Shows the marks of one page and turns pointer events into strokes, erasures and notes. Positions
 * are kept in the page's own units, so they do not depend on the zoom. While a pointer is down,
 * its stroke or erasure lives in refs and local state; the shared drawing changes once, when the
 * pointer lifts, so a whole pass is one step to undo. A second finger, on this page or another,
 * means pinching and drops the stroke.
 */
import { memo, type PointerEvent, useRef, useState } from 'react';
import type { PageSource, PageStack } from '../pages/page-stack.ts';
import {
  hitTestMark,
  type InkMark,
  MARK_FIRST_BASELINE,
  MARK_FONT,
  MARK_LINE_HEIGHT,
  smoothMarkPath,
  type TextMark,
} from '../public/pages/marks.ts';
import { change, type Drawing, finishNote, type Mark, newMarkId } from './drawing.ts';
import style from './markup.module.css';
import { NoteEditor } from './note-editor.tsx';
import type { Pencil } from './tools.ts';

type MarkupPageProps = {
  page: number;
  source: PageSource;
  /** Of this page. */
  marks: readonly Mark[];
  /** The note that is being typed here. */
  note: TextMark | null;
  pencil: Pencil;
  draw: (step: (drawing: Drawing) => Drawing) => void;
  stack: PageStack;
  /** The fingers on all pages. */
  touches: Set<number>;
};

/** In pixels of the screen. */
const LEAST_STEP = 0.75;
const ERASER_REACH = 8;
const NOTE_REACH = 4;
const NOTE_SIZE = 16;
const HIGHLIGHT = { width: 4, alpha: 0.35 };

/**
 * `pts` is a flat list of x and y in turn, and grows in place while the pointer moves.
 */
type Stroke = { pointerId: number; mark: InkMark & { pts: number[] } };

/** What was drawn on a page, and where one goes on drawing. */
export const MarkupPage = memo(function MarkupPage(props: MarkupPageProps) {
  const { page, source, marks, note, pencil, draw, stack, touches } = props;
  const { w, h } = source;
  const live = useRef<SVGPathElement>(null);
  const stroke = useRef<Stroke>(null);
  const erasing = useRef<{ pointerId: number; ids: Set<string> }>(null);
  /** What the eraser has touched in this pass. It is gone at once, and for good when the pass ends. */
  const [erased, setErased] = useState<ReadonlySet<string>>(new Set());

  /** Not through React: it is drawn anew at every move. */
  function showLive(mark: InkMark | undefined) {
    live.current?.setAttribute('d', mark ? smoothMarkPath(mark.pts) : '');
    if (mark) live.current?.setAttribute('stroke', mark.color);
    live.current?.setAttribute('stroke-width', String(mark?.width ?? 0));
    live.current?.setAttribute('stroke-opacity', String(mark?.alpha ?? 1));
  }
  function dropStroke() {
    stroke.current = null;
    showLive(undefined);
  }
  // Collects what lies under the eraser. The ids are kept in the ref, where the next move finds
  // them before React has rendered; the state gets a copy, because the same set again would cause
  // no render.
  function eraseAt(x: number, y: number, reach: number) {
    const { ids = new Set<string>() } = erasing.current ?? {};
    const hit = marks.filter((mark) => !ids.has(mark.id) && hitTestMark(mark, x, y, reach));
    for (const { id } of hit) ids.add(id);
    if (hit.length > 0) setErased(new Set(ids));
  }
  const isPinching = () => touches.size > 1 || stack.pinching;

  function onPointerDown(event: PointerEvent<SVGSVGElement>) {
    const { pointerId, pointerType, button, currentTarget } = event;
    // Counted before anything returns early, so that the second finger is seen as a pinch.
    if (pointerType === 'touch') touches.add(pointerId);
    if (pointerType === 'mouse' && button !== 0) return;
    if (isPinching()) {
      dropStroke();
      return;
    }
    const { x, y, unit } = spotOf(event, w);
    /** Where the page's whole width is in sight, a pixel of the screen is so much of the page. */
    const fitUnit = unit * stack.zoom;
    if (pencil.tool === 'text') {
      // The box takes the focus.
      event.preventDefault();
      // The last match is the one that lies on top.
      const under = marks.findLast(
        (mark) => mark.kind === 'text' && hitTestMark(mark, x, y, NOTE_REACH * unit),
      );
      // With a note open, a tap only finishes it. Otherwise it opens the note under the finger, or
      // a fresh one. The opened note stays in the list until it is finished.
      draw((drawing) => {
        if (drawing.note) return finishNote(drawing);
        if (under?.kind === 'text') return { ...drawing, note: under };
        const size = Math.max(8, NOTE_SIZE * fitUnit);
        const { color } = pencil;
        // The note begins a little above the finger: with a size of 16, a tap at y = 100 puts its
        // top at 90.4.
        const fresh = {
          kind: 'text',
          id: newMarkId('n'),
          page,
          color,
          size,
          x,
          y: y - 0.6 * size,
          text: '',
        } as const;
        return { ...drawing, note: fresh };
      });
      return;
    }
    draw(finishNote);
    // Moves keep coming when the pointer leaves the page, and so does its end.
    currentTarget.setPointerCapture(pointerId);
    if (pencil.tool === 'eraser') {
      erasing.current = { pointerId, ids: new Set() };
      eraseAt(x, y, ERASER_REACH * unit);
      return;
    }
    const isPen = pencil.tool === 'pen';
    // A page 600 units wide and shown 1200 pixels wide at zoom 2 has a unit of 0.5 and a `fitUnit`
    // of 1. A pen of 4 pixels is then 4 units wide, the same as at zoom 1, and a highlight 16.
    const mark = {
      kind: 'ink',
      id: newMarkId('i'),
      page,
      color: pencil.color,
      width: pencil.pixels * fitUnit * (isPen ? 1 : HIGHLIGHT.width),
      alpha: isPen ? 1 : HIGHLIGHT.alpha,
      pts: [x, y],
    } satisfies InkMark;
    stroke.current = { pointerId, mark };
    showLive(mark);
  }

  function onPointerMove(event: PointerEvent<SVGSVGElement>) {
    if (erasing.current?.pointerId === event.pointerId) {
      const { x, y, unit } = spotOf(event, w);
      eraseAt(x, y, ERASER_REACH * unit);
    }
    if (stroke.current?.pointerId !== event.pointerId) return;
    // The second finger may have landed on another page, which cannot drop this page's stroke; the
    // next move here does.
    if (isPinching()) {
      dropStroke();
      return;
    }
    const { mark } = stroke.current;
    // The browser may merge several moves into one event. Taking the samples in between keeps fast
    // curves round; without them the event itself is the sample.
    const between = event.nativeEvent.getCoalescedEvents();
    for (const sample of between.length > 0 ? between : [event.nativeEvent]) {
      const { x, y, unit } = spotOf({ ...at(sample), currentTarget: event.currentTarget }, w);
      const [lastX = x, lastY = y] = mark.pts.slice(-2);
      // Skips points nearer than 0.75 pixels to the last one kept, so a resting hand does not fill
      // the list.
      if (Math.hypot(x - lastX, y - lastY) >= LEAST_STEP * unit) mark.pts.push(x, y);
    }
    showLive(mark);
  }

  // Lifting the pointer brings both its own event and the loss of the capture. The refs are
  // emptied before the step is made, so the second call finds nothing to do.
  function end(event: PointerEvent) {
    touches.delete(event.pointerId);
    const isCancelled = event.type === 'pointercancel';
    if (erasing.current?.pointerId === event.pointerId) {
      const { ids } = erasing.current;
      erasing.current = null;
      setErased(new Set());
      // `filter` makes a new list even if nothing goes, which `change` would count as a step;
      // hence the check for ids.
      if (!isCancelled && ids.size > 0) {
        draw((drawing) => change(drawing, (all) => all.filter(({ id }) => !ids.has(id))));
      }
    }
    if (stroke.current?.pointerId !== event.pointerId) return;
    const { mark } = stroke.current;
    dropStroke();
    // A tap without a move is kept too, as a stroke of one point.
    if (!isCancelled) draw((drawing) => change(drawing, (all) => [...all, mark]));
  }

  // The note being typed is shown by its editor, so its earlier version is hidden here.
  const shown = marks.filter(({ id }) => !erased.has(id) && id !== note?.id);
  return (
    <>
      <svg
        viewBox={`0 0 ${w} ${h}`}
        preserveAspectRatio="none"
        aria-hidden="true"
        className={style.layer}
        data-tool={pencil.tool}
        onPointerDown={onPointerDown}
        onPointerMove={onPointerMove}
        onPointerUp={end}
        onPointerCancel={end}
        onLostPointerCapture={end}
      >
        {shown.map((mark) =>
          mark.kind === 'text' ? <NoteText key={mark.id} note={mark} /> : <Ink key={mark.id} mark={mark} />,
        )}
        <path ref={live} fill="none" strokeLinecap="round" strokeLinejoin="round" />
      </svg>
      {note && (
        <NoteEditor
          note={note}
          page={source}
          onChange={(typed) => draw((drawing) => ({ ...drawing, note: typed }))}
          onDone={() => draw(finishNote)}
        />
      )}
    </>
  );
});

/**
 * Picked one by one: an event's coordinates are getters on its prototype, which a spread leaves
 * out.
 */
const at = ({ clientX, clientY }: MouseEvent) => ({ clientX, clientY });

type OnPage = { clientX: number; clientY: number; currentTarget: Element };

/** A point in the page's units, and how many of them a pixel of the screen covers now. */
function spotOf({ clientX, clientY, currentTarget }: OnPage, w: number) {
  const { left, top, width } = currentTarget.getBoundingClientRect();
  // The measured width includes the zoom. The same unit serves both directions, so the layer must
  // keep the page's proportions.
  const unit = w / width;
  return { x: (clientX - left) * unit, y: (clientY - top) * unit, unit };
}

function Ink({ mark: { pts, color, width, alpha } }: { mark: InkMark }) {
  return (
    <path
      d={smoothMarkPath(pts)}
      fill="none"
      stroke={color}
      strokeWidth={width}
      strokeOpacity={alpha}
      strokeLinecap="round"
      strokeLinejoin="round"
    />
  );
}

/**
 * SVG text does not break at a line feed, so each line gets its own place. An empty line holds a
 * space.
 */
function NoteText({ note: { text, size, x, y, color } }: { note: TextMark }) {
  return (
    <text fontFamily={MARK_FONT} fontSize={size} fill={color} className={style.note}>
      {text.split('\n').map((line, index) => (
        // oxlint-disable-next-line react/no-array-index-key -- lines have nothing but their place
        <tspan key={index} x={x} y={y + size * (MARK_FIRST_BASELINE + index * MARK_LINE_HEIGHT)}>
          {line || ' '}
        </tspan>
      ))}
    </text>
  );
}
