/*
 * Puts the strokes of the game and those still with the pen on two canvases, and turns pointer
 * events into lines. Pointer moves go straight to the pen and onto the top canvas without a React
 * render. When `strokes` changes, the lower canvas gets what is new and the top one is painted
 * afresh with what the pen still holds. A change of size wipes both, so they are then painted
 * again in full.
 */
import { type PointerEvent, useEffect, useLayoutEffect, useRef } from 'react';
import type { SketchStroke } from '#shared/records/group-games.ts';
import type { SketchColourKey, SketchWidthKey } from '#shared/vocabulary/games.ts';
import { classes } from '#web/foundation/look/classes.ts';
import { translate } from '#web/foundation/words.ts';
import { isContinued, paintSketch, paintStroke } from './paint.ts';
import { type Pen, pointIn } from './pen.ts';
import style from './sketch.module.css';

type PaperProps = {
  /** Of the game. */
  strokes: readonly SketchStroke[];
  pen: Pen;
  look: { c: SketchColourKey; w: SketchWidthKey };
  canDraw: boolean;
};

/**
 * The sketch, as sharp as the screen allows: one sheet for what the game has, and one above it for what only the pen has.
 * The pen draws right on its own, without waiting for anything.
 */
export function Paper({ strokes, pen, look, canDraw }: PaperProps) {
  const sheet = useRef<HTMLCanvasElement>(null);
  const top = useRef<HTMLCanvasElement>(null);
  // What the lower sheet shows. It is kept to find out which strokes are new, and for painting
  // them all again after a change of size.
  const painted = useRef<readonly SketchStroke[]>([]);

  // A layout effect runs before the browser paints, so a stroke moves from the top sheet to the
  // lower one without vanishing for a moment.
  useLayoutEffect(() => {
    const earlier = painted.current;
    painted.current = strokes;
    const [below, above] = [sheet, top].map(({ current }) => current?.getContext('2d'));
    if (!below || !above) return;
    if (isContinued(earlier, strokes)) {
      for (const stroke of strokes.slice(earlier.length)) paintStroke(below, stroke);
    } else paintSketch(below, strokes);
    // Has to come before `strokes()` is read, or strokes that had arrived would be painted on the
    // top sheet as well.
    pen.shown();
    paintSketch(above, pen.strokes());
  }, [strokes, pen]);

  useEffect(() => {
    const canvas = top.current;
    if (!canvas) return undefined;
    const watcher = new ResizeObserver(() => {
      // Device pixels, not CSS ones: a sheet 300 wide at a ratio of 2 gets 600.
      const pixels = Math.round(canvas.clientWidth * devicePixelRatio);
      // Setting a canvas's width empties it even when the number is the same, so an unchanged size
      // is left alone. A width of 0 means there is nothing to see yet.
      if (pixels === 0 || canvas.width === pixels) return;
      for (const { current } of [sheet, top]) {
        if (!current) continue;
        // This also resets the context, its scale included, which is why `paintSketch` and not
        // `paintStroke` follows.
        current.width = pixels;
        current.height = pixels;
        const context = current.getContext('2d');
        if (context) paintSketch(context, current === canvas ? pen.strokes() : painted.current);
      }
    });
    watcher.observe(canvas);
    return () => watcher.disconnect();
  }, [pen]);

  useEffect(
    () =>
      pen.whenDropped(() => {
        const above = top.current?.getContext('2d');
        if (above) paintSketch(above, pen.strokes());
      }),
    [pen],
  );

  const pointOf = ({ currentTarget, clientX, clientY }: PointerEvent<HTMLCanvasElement>) =>
    pointIn(currentTarget.getBoundingClientRect(), clientX, clientY);
  /** Draws what the line has gained. */
  const paintEnd = () => {
    const context = top.current?.getContext('2d');
    const line = pen.strokes().at(-1);
    // Starts from the last point but one. With 3 points, `p` has 6 numbers and this gives 1, so
    // only the piece from the second to the third is drawn. A single point gives 0 and becomes a
    // dot.
    if (context && line) paintStroke(context, line, Math.max(0, line.p.length / 2 - 2));
  };
  return (
    <div className={style.paper}>
      <canvas ref={sheet} aria-hidden="true" />
      <canvas
        ref={top}
        role="img"
        aria-label={translate('Sketch')}
        className={classes(canDraw && style.mine)}
        onPointerDown={(event) => {
          // Only the main button and the first finger draw, as the pen holds one line at a time.
          if (!canDraw || event.button !== 0 || !event.isPrimary) return;
          // Moves keep coming when the pointer leaves the paper. Lifting it also ends the capture,
          // so `pen.up` may run twice, and the second time it finds no line and does nothing.
          event.currentTarget.setPointerCapture(event.pointerId);
          pen.down(look, pointOf(event));
          paintEnd();
        }}
        onPointerMove={(event) => {
          if (event.isPrimary && pen.move(pointOf(event))) paintEnd();
        }}
        onPointerUp={pen.up}
        onPointerCancel={pen.up}
        onLostPointerCapture={pen.up}
      />
    </div>
  );
}
