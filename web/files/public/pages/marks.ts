/**
 * What people draw and write on pages. Every coordinate, width and font size is in the units of the page that the mark
 * lies on, from its top left corner down, so that marks keep their place whatever the zoom and the screen.
 */
import { type Word, wordKey } from '#shared/words.ts';

type Stroke = {
  /** From 0. */
  page: number;
  /** `#rrggbb` */
  color: string;
  width: number;
  alpha: number;
  /** x and y in turn. */
  pts: readonly number[];
};

/** Drawn by hand, with a pen or a highlighter. */
export type InkMark = Stroke & { kind: 'ink'; id: string };

/** `x` and `y` are the top left corner of its box. */
export type TextMark = {
  kind: 'text';
  id: string;
  page: number;
  color: string;
  size: number;
  x: number;
  y: number;
  text: string;
};

/** Straight lines, as shapes on slides have them. `closed` leads back to the first point. */
type PolyMark = Stroke & { kind: 'poly'; closed: boolean };

export type PageMark = InkMark | TextMark | PolyMark;

export const markPalette: readonly { name: Word; value: string }[] = [
  { name: wordKey('Black'), value: '#1d1b22' },
  { name: wordKey('Red'), value: '#e0312b' },
  { name: wordKey('Blue'), value: '#1f5fd6' },
  { name: wordKey('Green'), value: '#1d9a4c' },
  { name: wordKey('Yellow'), value: '#f5c518' },
];

export const MARK_FONT = 'Helvetica, Arial, sans-serif';
export const MARK_LINE_HEIGHT = 1.25;
/** How far below its box's top the first line stands, like the line height in font sizes. */
export const MARK_FIRST_BASELINE = 0.82;

/** Moves a point, for instance from the page's units into the file's own. */
export type MapPoint = (x: number, y: number) => readonly [number, number];

const asItIs: MapPoint = (x, y) => [x, y];

export const rounded = (value: number) => Math.round(value * 100) / 100;

/** The stroke through the points as SVG path data, its corners rounded. */
export function smoothMarkPath(pts: readonly number[], map = asItIs): string {
  const last = 2 * Math.floor(pts.length / 2) - 2;
  const [firstX = 0, firstY = 0] = pts;
  if (last < 0) return '';
  if (last === 0) {
    const [x, y] = map(firstX, firstY);
    // A line without any length would not be drawn.
    return `M ${rounded(x)} ${rounded(y)} L ${rounded(x + 0.01)} ${rounded(y)}`;
  }
  const at = (x: number, y: number) => {
    const [toX, toY] = map(x, y);
    return `${rounded(toX)} ${rounded(toY)}`;
  };
  // Made anew at every move of a pen, and for hundreds of strokes when a slide shows: no lists on the way.
  let path = `M ${at(firstX, firstY)}`;
  let [x, y] = [pts[2] ?? 0, pts[3] ?? 0];
  for (let place = 4; place <= last; place += 2) {
    const [nextX, nextY] = [pts[place] ?? 0, pts[place + 1] ?? 0];
    path += ` Q ${at(x, y)} ${at((x + nextX) / 2, (y + nextY) / 2)}`;
    [x, y] = [nextX, nextY];
  }
  return `${path} L ${at(x, y)}`;
}

export function polyPath(pts: readonly number[], closed: boolean, map = asItIs): string {
  const corners = pointsOf(pts).map(
    ([x, y], index) => `${index === 0 ? 'M' : 'L'} ${map(x, y).map(rounded).join(' ')}`,
  );
  return [...corners, ...(closed ? ['Z'] : [])].join(' ');
}

function pointsOf(pts: readonly number[]): [number, number][] {
  return Array.from({ length: Math.floor(pts.length / 2) }, (_, index) => [
    pts[index * 2] ?? 0,
    pts[index * 2 + 1] ?? 0,
  ]);
}

let measurer: CanvasRenderingContext2D | null | undefined;

/** The box that a note takes, and its lines. */
export function measureNote({ text, size }: Pick<TextMark, 'text' | 'size'>): {
  w: number;
  h: number;
  lines: string[];
} {
  measurer ??= document.createElement('canvas').getContext('2d');
  if (measurer) measurer.font = `${size}px ${MARK_FONT}`;
  const lines = text.split('\n');
  const widths = lines.map((line) => measurer?.measureText(line).width ?? line.length * size * 0.55);
  return { w: Math.max(...widths, size / 2), h: lines.length * size * MARK_LINE_HEIGHT, lines };
}

/** How far a text box has to move for its first line to stand where the note's will: fonts differ in that. */
export function noteTop(size: number): number {
  measureNote({ text: '', size });
  const { fontBoundingBoxAscent: above = 0, fontBoundingBoxDescent: below = 0 } =
    measurer?.measureText('') ?? {};
  return size * MARK_FIRST_BASELINE - (size * MARK_LINE_HEIGHT + above - below) / 2;
}

export function segmentDistance(
  px: number,
  py: number,
  ax: number,
  ay: number,
  bx: number,
  by: number,
): number {
  const [dx, dy] = [bx - ax, by - ay];
  const length = dx * dx + dy * dy;
  const along = length === 0 ? 0 : Math.max(0, Math.min(1, ((px - ax) * dx + (py - ay) * dy) / length));
  return Math.hypot(px - ax - along * dx, py - ay - along * dy);
}

/** Whether a point touches the mark, with so much tolerance. */
export function hitTestMark(mark: InkMark | TextMark, x: number, y: number, slack: number): boolean {
  if (mark.kind === 'text') {
    const { w, h } = measureNote(mark);
    const isWithin = (at: number, start: number, length: number) =>
      at >= start - slack && at <= start + length + slack;
    return isWithin(x, mark.x, w) && isWithin(y, mark.y, h);
  }
  const reach = mark.width / 2 + slack;
  const points = pointsOf(mark.pts);
  return points.some(
    ([bx, by], index) => segmentDistance(x, y, ...(points[index - 1] ?? [bx, by]), bx, by) <= reach,
  );
}

/** The marked-up copy of a marked-up copy is called like the first one. */
export function markedUpName(name: string, ext?: string): string {
  const dot = name.lastIndexOf('.');
  const stem = (dot > 0 ? name.slice(0, dot) : name).replace(/ \(marked up\)$/, '');
  const ending = ext ?? (dot > 0 ? name.slice(dot + 1) : '');
  return `${stem} (marked up)${ending && `.${ending}`}`;
}

/** Red, green and blue from 0 to 1. */
export function hexToRgb(hex: string): [number, number, number] {
  const value = Number.parseInt(hex.slice(1), 16);
  return [(value >> 16) / 255, ((value >> 8) & 255) / 255, (value & 255) / 255];
}
