/** Marks as they begin, and the corners of shapes. All of it in the page's units, with so many `digits` behind the point. */
import type { SlideMark } from '#shared/rules/marks.ts';
import { clamp, rounded } from '../numbers.ts';

export type Drawn = 'pen' | 'highlight' | NonNullable<SlideMark['shape']>;

const HIGHLIGHT = { width: 4, alpha: 0.35 };
/** Nobody takes a wider line, which only a very wide picture asks for. */
const WIDEST = 200;
const THINNEST = 0.1;

type Beginning = { color: string; pageWidth: number; digits: number; x: number; y: number };

export function newMark(tool: Drawn, { color, pageWidth, digits, x, y }: Beginning): SlideMark {
  const line = clamp(rounded((3 * pageWidth) / 1000, digits), THINNEST, WIDEST / HIGHLIGHT.width);
  const stroke = { id: newMarkId(), color, width: line, alpha: 1, pts: [x, y] };
  if (tool === 'pen') return stroke;
  if (tool === 'highlight')
    return { ...stroke, width: rounded(HIGHLIGHT.width * line, digits), alpha: HIGHLIGHT.alpha };
  return { ...stroke, pts: [x, y, x, y], shape: tool };
}

/** The time keeps marks apart from earlier ones, the rest those of the same moment from each other. */
export const newMarkId = (): string =>
  `i${Date.now().toString(36)}${Math.random().toString(36).slice(2, 7).padEnd(5, '0')}`;

/** Where a shape reaches whose second corner is at the pointer. `isEven`: as square, round or straight as can be. */
export function cornersTo(
  { shape, pts }: SlideMark,
  { x, y }: { x: number; y: number },
  isEven: boolean,
  digits: number,
): number[] {
  const [x1 = 0, y1 = 0] = pts;
  const [dx, dy] = [x - x1, y - y1];
  const from = (wide: number, high: number) => [
    x1,
    y1,
    rounded(x1 + wide, digits),
    rounded(y1 + high, digits),
  ];
  if (!isEven) return [x1, y1, x, y];
  if (shape === 'rect' || shape === 'ellipse') {
    const side = Math.max(Math.abs(dx), Math.abs(dy));
    return from(side * (dx < 0 ? -1 : 1), side * (dy < 0 ? -1 : 1));
  }
  const step = Math.PI / 4;
  const angle = Math.round(Math.atan2(dy, dx) / step) * step;
  const length = Math.hypot(dx, dy);
  return from(length * Math.cos(angle), length * Math.sin(angle));
}
