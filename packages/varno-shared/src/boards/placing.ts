/** The boxes of new items, and what a press of each tool begins. */
import type { ItemBox } from '../records/boards.ts';
import { type ItemKind, type ShapeKind, worldHeight, worldWidth } from '../vocabulary/boards.ts';
import type { Handle } from './handles.ts';
import type { Point } from './item-geometry.ts';
import { clamp } from './view.ts';

export type ToolKind =
  'select' | 'pan' | 'pen' | 'highlighter' | 'marker' | 'eraser' | 'note' | 'text' | 'shape' | 'frame';

export type PlacedKind = 'note' | 'text' | 'shape' | 'frame';

export const isPlacing = (tool: string): tool is PlacedKind =>
  tool === 'note' || tool === 'text' || tool === 'shape' || tool === 'frame';

export const isInking = (tool: string): tool is 'pen' | 'highlighter' | 'marker' =>
  tool === 'pen' || tool === 'highlighter' || tool === 'marker';

/** A drag that is shorter is a tap, in screen pixels. */
const TAP = 16;

const smallest: Record<PlacedKind, { w: number; h: number }> = {
  note: { w: 120, h: 120 },
  frame: { w: 200, h: 200 },
  text: { w: 60, h: 40 },
  shape: { w: 20, h: 20 },
};

export const tenth = (value: number): number => Math.round(value * 10) / 10;

const rounded = ({ x, y, w, h, rot }: ItemBox): ItemBox => ({
  x: tenth(x),
  y: tenth(y),
  w: tenth(w),
  h: tenth(h),
  rot: tenth(rot),
});

/** The box of a line between two points: as long as the line, 1 high, and turned. */
export function lineBox(start: Point, end: Point): ItemBox {
  const length = Math.max(1, Math.hypot(end.x - start.x, end.y - start.y));
  const rot = (Math.atan2(end.y - start.y, end.x - start.x) * 180) / Math.PI;
  return rounded({
    x: (start.x + end.x) / 2 - length / 2,
    y: (start.y + end.y) / 2 - 0.5,
    w: length,
    h: 1,
    rot,
  });
}

/** What a drag draws; null for a tap. */
export function placementBox(
  kind: PlacedKind,
  shape: ShapeKind,
  start: Point,
  end: Point,
  zoom: number,
  pageWidth = worldWidth,
  pageHeight = worldHeight,
): ItemBox | null {
  if (Math.abs(end.x - start.x) * zoom < TAP && Math.abs(end.y - start.y) * zoom < TAP) return null;
  const onPage = ({ x, y }: Point) => ({ x: clamp(x, 0, pageWidth), y: clamp(y, 0, pageHeight) });
  const [a, b] = [onPage(start), onPage(end)];
  if (kind === 'shape' && (shape === 'line' || shape === 'arrow')) return lineBox(a, straightened(a, b));
  let w = Math.max(smallest[kind].w, Math.abs(b.x - a.x));
  let h = Math.max(smallest[kind].h, Math.abs(b.y - a.y));
  const maySquare = kind === 'note' || (kind === 'shape' && (shape === 'rect' || shape === 'ellipse'));
  if (maySquare && Math.abs(w - h) <= 0.08 * Math.max(w, h)) w = h = Math.max(w, h);
  const x = Math.max(0, Math.min(a.x, b.x, pageWidth - w));
  const y = Math.max(0, Math.min(a.y, b.y, pageHeight - h));
  return rounded({ x, y, w, h, rot: 0 });
}

/** Lines that are almost level or upright become so. */
function straightened(start: Point, end: Point): Point {
  const [dx, dy] = [end.x - start.x, end.y - start.y];
  const angle = (Math.atan2(dy, dx) * 180) / Math.PI;
  const right = Math.round(angle / 90) * 90;
  if (Math.abs(angle - right) > 4) return end;
  const length = Math.hypot(dx, dy);
  const radians = (right * Math.PI) / 180;
  return { x: start.x + length * Math.cos(radians), y: start.y + length * Math.sin(radians) };
}

/** The box of a text that is placed by a tap: readable at any zoom. */
export function textBoxAtZoom(zoom: number): { w: number; h: number } {
  const w = clamp(Math.round(420 / zoom), 300, 2400);
  return { w, h: Math.round(w * 0.18) };
}

type PressedGesture = 'ink' | 'rotate' | 'resize' | 'move-selected' | 'place' | 'select';

/** What a press begins, if the tool is neither the eraser nor the hand. */
export function gestureFor({
  tool,
  canEdit,
  handle,
  isOnSelected,
  selectedKind,
}: {
  tool: ToolKind;
  canEdit: boolean;
  handle: Handle | null;
  /** The press is on the body of the one selected item. */
  isOnSelected: boolean;
  selectedKind: ItemKind | null;
}): PressedGesture {
  if (isInking(tool)) return 'ink';
  if (canEdit && handle) return handle === 'rot' ? 'rotate' : 'resize';
  if (!isPlacing(tool)) return 'select';
  const isWritten = selectedKind === 'note' || selectedKind === 'text';
  return isOnSelected && isWritten && (tool === 'note' || tool === 'text') ? 'move-selected' : 'place';
}
