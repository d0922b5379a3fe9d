/** The marks on presented pages: their lines, and what touches them. Coordinates are in the page's own units. */
import type { SlideMark } from '#shared/rules/marks.ts';
import { shapeSegments } from '#shared/vocabulary/presentation-model.ts';
import { hitTestMark, polyPath, rounded, smoothMarkPath } from '../public/pages/marks.ts';

/** As SVG path data. */
export function markPath(mark: SlideMark): string {
  const { shape, pts } = mark;
  const [x1 = 0, y1 = 0, x2 = 0, y2 = 0] = pts;
  const path = (...parts: (string | number)[]) =>
    parts.map((part) => (typeof part === 'number' ? rounded(part) : part)).join(' ');
  switch (shape) {
    case undefined:
      return smoothMarkPath(pts);
    case 'line':
    case 'arrow':
      return shapeSegments(mark)
        .map((line) => polyPath(line.pts, line.closed))
        .join(' ');
    case 'rect': {
      const [left, right] = [Math.min(x1, x2), Math.max(x1, x2)];
      return path('M', left, Math.min(y1, y2), 'H', right, 'V', Math.max(y1, y2), 'H', left, 'Z');
    }
    case 'ellipse': {
      const [middle, rx, ry] = [(y1 + y2) / 2, Math.abs(x2 - x1) / 2, Math.abs(y2 - y1) / 2];
      const [left, right] = [Math.min(x1, x2), Math.max(x1, x2)];
      const halfTo = (x: number) => ['A', rx, ry, 0, 1, 0, x, middle];
      return path('M', left, middle, ...halfTo(right), ...halfTo(left), 'Z');
    }
    default:
      return shape satisfies never;
  }
}

/** Whether a point touches the mark, with so much tolerance. Of a shape only its outline counts. */
export function hitMark(mark: SlideMark, x: number, y: number, tolerance: number): boolean {
  const lines = mark.shape
    ? shapeSegments(mark).map(({ pts, closed }) => (closed ? [...pts, ...pts.slice(0, 2)] : pts))
    : [mark.pts];
  return lines.some((pts) => hitTestMark({ ...mark, kind: 'ink', page: 0, pts }, x, y, tolerance));
}

const TINY_PIXELS = 4;

/** A shape that nobody meant to draw. `unitsPerPixel`: so much of the page lies under a pixel of the screen. */
export function isTinyShape({ shape, pts }: SlideMark, unitsPerPixel: number): boolean {
  const [x1 = 0, y1 = 0, x2 = 0, y2 = 0] = pts;
  return shape !== undefined && Math.hypot(x2 - x1, y2 - y1) < TINY_PIXELS * unitsPerPixel;
}

/** Points of a stroke that nobody else knows yet. */
export class PointBatch {
  #pts: number[] = [];

  add(x: number, y: number): void {
    this.#pts.push(x, y);
  }

  /** x and y in turn. They are in no later batch. */
  flush(): number[] {
    const pts = this.#pts;
    this.#pts = [];
    return pts;
  }

  get size(): number {
    return this.#pts.length / 2;
  }
}
