/** Draws strokes on a canvas of any size. */
import type { SketchStroke } from '#shared/records/group-games.ts';
import { sketchCanvasUnits } from '#shared/vocabulary/games.ts';
import { sketchColours, sketchWidths } from './pens.ts';

export function paintSketch(context: CanvasRenderingContext2D, strokes: readonly SketchStroke[]): void {
  const { width, height } = context.canvas;
  context.setTransform(width / sketchCanvasUnits, 0, 0, height / sketchCanvasUnits, 0, 0);
  context.clearRect(0, 0, sketchCanvasUnits, sketchCanvasUnits);
  context.lineCap = 'round';
  context.lineJoin = 'round';
  for (const stroke of strokes) paintStroke(context, stroke);
}

/** On a canvas that has been painted. `from`: the point up to which the line is there already. */
export function paintStroke(context: CanvasRenderingContext2D, { c, w, p }: SketchStroke, from = 0): void {
  const [x, y] = p.slice(from * 2, from * 2 + 2);
  if (x === undefined || y === undefined) return;
  context.strokeStyle = sketchColours[c].colour;
  context.lineWidth = sketchWidths[w].width;
  context.beginPath();
  context.moveTo(x, y);
  // A single point is a dot.
  if (p.length === 2) context.lineTo(x, y);
  for (let place = from * 2 + 2; place < p.length; place += 2)
    context.lineTo(p[place] ?? 0, p[place + 1] ?? 0);
  context.stroke();
}

/** Whether the later strokes only add to the earlier ones: then those need not be painted again. */
export function isContinued(earlier: readonly SketchStroke[], later: readonly SketchStroke[]): boolean {
  const last = earlier.at(-1);
  return last === undefined || String(later[earlier.length - 1]?.p) === String(last.p);
}
