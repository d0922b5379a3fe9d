/** Strokes, as they lie on a board and while they are drawn. */
import type { InkTool } from '../../vocabulary/boards.ts';
import { type DrawnPoint, smoothStroke } from '../ink/smooth.ts';
import { inkForTheme } from './colours.ts';
import { circle, type Paper } from './paper.ts';

type Line = {
  tool: InkTool;
  width: number;
  finest: number | undefined;
  drawn: DrawnPoint[];
  /** Of the pen, whose width changes: closed shapes, and discs where they meet. */
  outline: { shapes: number[][]; discs: DrawnPoint[] };
};

/** Worked out once for each stroke; it goes with its points. */
const lines = new WeakMap<readonly number[], Line>();

function lineOf(tool: InkTool, width: number, points: readonly number[], finest?: number): Line {
  const known = lines.get(points);
  if (known?.tool === tool && known.width === width && known.finest === finest) return known;
  const drawn = smoothStroke(points, tool, width, finest);
  const outline = tool === 'pen' ? strokeOutline(drawn) : { shapes: [], discs: [] };
  const line = { tool, width, finest, drawn, outline };
  lines.set(points, line);
  return line;
}

/**
 * The edge of a stroke: along one side and back along the other. Where it turns sharper than it is wide, that edge
 * would fold and leave a hole; there it ends with a disc and begins anew. Shapes and discs run the same way round, so
 * that they add up where they overlap.
 */
export function strokeOutline(drawn: readonly DrawnPoint[]): Line['outline'] {
  const shapes: number[][] = [];
  const discs: DrawnPoint[] = [];
  let there: number[] = [];
  // The way back is written backwards, so that it only has to be turned round.
  let back: number[] = [];
  const close = (point: DrawnPoint) => {
    discs.push(point);
    if (there.length > 2) shapes.push(there.concat(back.toReversed()));
    there = [];
    back = [];
  };
  const addEdge = ({ x, y, w }: DrawnPoint, [nx, ny]: readonly [number, number]) => {
    there.push(x + (nx * w) / 2, y + (ny * w) / 2);
    back.push(y - (ny * w) / 2, x - (nx * w) / 2);
  };

  let before: { normal: readonly [number, number]; length: number } | undefined;
  drawn.forEach((point, index) => {
    const next = drawn[index + 1];
    const length = next ? Math.hypot(next.x - point.x, next.y - point.y) : 0;
    if (!next || length < 0.000001) {
      // The last one, or one that is there twice.
      if (next) return;
      if (before) addEdge(point, before.normal);
      close(point);
      return;
    }
    const normal = [(next.y - point.y) / length, (point.x - next.x) / length] as const;
    if (!before) {
      discs.push(point);
      addEdge(point, normal);
    } else {
      const turn = Math.acos(
        Math.min(1, Math.max(-1, before.normal[0] * normal[0] + before.normal[1] * normal[1])),
      );
      const isFolded = turn * point.w * 0.6 > Math.min(before.length, length);
      if (isFolded) {
        addEdge(point, before.normal);
        close(point);
        addEdge(point, normal);
      } else {
        const [x, y] = [before.normal[0] + normal[0], before.normal[1] + normal[1]];
        const size = Math.hypot(x, y) || 1;
        addEdge(point, [x / size, y / size]);
      }
    }
    before = { normal, length };
  });
  return { shapes, discs };
}

/**
 * `points` may lie anywhere: the stroke is painted that much to the right and down. `finest`: details that are smaller,
 * in the units of the points, are left out.
 */
export function drawInk(
  paper: Paper,
  tool: InkTool,
  colour: string,
  width: number,
  points: readonly number[],
  dx = 0,
  dy = 0,
  dark = false,
  finest?: number,
): void {
  const { drawn, outline } = lineOf(tool, width, points, finest);
  const [first] = drawn;
  if (!first) return;
  paper.save();
  paper.translate(dx, dy);
  paper.fillStyle = paper.strokeStyle = inkForTheme(colour, dark);
  if (tool === 'highlighter') paper.globalAlpha *= 0.35;
  paper.beginPath();
  if (drawn.length === 1) {
    circle(paper, first.x, first.y, first.w / 2);
    paper.fill();
  } else if (tool === 'pen') {
    for (const shape of outline.shapes) {
      trace(paper, shape);
      paper.closePath();
    }
    for (const { x, y, w } of outline.discs) circle(paper, x, y, w / 2);
    paper.fill();
  } else {
    paper.lineCap = paper.lineJoin = 'round';
    paper.lineWidth = first.w;
    trace(
      paper,
      drawn.flatMap(({ x, y }) => [x, y]),
    );
    paper.stroke();
  }
  paper.restore();
}

function trace(paper: Paper, corners: readonly number[]): void {
  paper.moveTo(corners[0] ?? 0, corners[1] ?? 0);
  for (let index = 2; index + 1 < corners.length; index += 2) {
    paper.lineTo(corners[index] ?? 0, corners[index + 1] ?? 0);
  }
}
