/**
 * What whoever draws has drawn, from the pen to the server. Points come far more often than React draws, so all of it stands
 * outside of it. One batch of strokes goes at a time, again and again until it has arrived, and everything stays on the
 * paper until the game has it.
 */
import type { SketchStroke } from '#shared/records/group-games.ts';
import {
  type SketchColourKey,
  type SketchWidthKey,
  sketchCanvasUnits,
  strokeBatchMax,
  strokePointsMax,
} from '#shared/vocabulary/games.ts';
import type { Arrival } from '../use-group-game.ts';

const FLUSH_MS = 300;
/** Without a network there is no use in trying more often. */
const RETRY_MS = 1000;

type Look = { c: SketchColourKey; w: SketchWidthKey };
type Box = Pick<DOMRect, 'left' | 'top' | 'width' | 'height'>;

/** Where on the paper the pointer is, also when it has left it. */
export function pointIn({ left, top, width, height }: Box, x: number, y: number): [number, number] {
  const unit = (offset: number, size: number) =>
    size > 0 ? Math.min(sketchCanvasUnits, Math.max(0, Math.round((offset / size) * sketchCanvasUnits))) : 0;
  return [unit(x - left, width), unit(y - top, height)];
}

export type Pen = ReturnType<typeof createPen>;

export function createPen(send: (strokes: SketchStroke[]) => Promise<Arrival>) {
  let current: SketchStroke | null = null;
  /** Finished, and not at the server. */
  let queue: SketchStroke[] = [];
  /** At the server, and not yet in the game that is shown. */
  let arrived: SketchStroke[] = [];
  let isSending = false;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let tellOfDropped = () => {};

  const flushIn = (ms: number) => {
    timer ??= setTimeout(() => {
      timer = undefined;
      void flush();
    }, ms);
  };

  async function flush(): Promise<void> {
    if (isSending || queue.length === 0) return;
    const batch = queue.slice(0, strokeBatchMax);
    isSending = true;
    const arrival = await send(batch);
    isSending = false;
    // The paper may have been cleared meanwhile.
    const isWanted = queue[0] === batch[0];
    if (arrival !== 'lost' && isWanted) queue = queue.slice(batch.length);
    if (arrival === 'taken' && isWanted) arrived = [...arrived, ...batch];
    if (arrival === 'late' || arrival === 'refused') tellOfDropped();
    if (queue.length > 0) flushIn(arrival === 'lost' ? RETRY_MS : FLUSH_MS);
  }

  return {
    isDown: () => current !== null,
    /** What is not in the game yet, in the order of drawing. */
    strokes: (): readonly SketchStroke[] => [...arrived, ...queue, ...(current ? [current] : [])],
    down: ({ c, w }: Look, [x, y]: readonly [number, number]) => {
      current = { c, w, p: [x, y] };
    },
    /** Answers whether the line has become longer. */
    move: ([x, y]: readonly [number, number]): boolean => {
      if (!current) return false;
      const [lastX = 0, lastY = 0] = current.p.slice(-2);
      if (x === lastX && y === lastY) return false;
      if (current.p.length === strokePointsMax) {
        // The next piece begins where this one ends, so the line has no gap.
        queue = [...queue, current];
        current = { ...current, p: [lastX, lastY] };
        flushIn(FLUSH_MS);
      }
      current.p.push(x, y);
      return true;
    },
    up: () => {
      if (!current) return;
      queue = [...queue, current];
      current = null;
      void flush();
    },
    /** The game does not take some strokes, such as those of a round that is over: they leave the paper. */
    whenDropped: (paintAgain: () => void) => {
      tellOfDropped = paintAgain;
    },
    /** The game that is shown has changed: it holds what had arrived. */
    shown: () => {
      arrived = [];
    },
    clear: () => {
      current = null;
      queue = [];
      arrived = [];
    },
  };
}
