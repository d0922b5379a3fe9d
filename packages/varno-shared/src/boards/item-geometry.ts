/** Where items lie, and which of them are under a point. All in board units. */
import type { BoardItem, ItemBox, ItemOf } from '../records/boards.ts';

export type Point = { x: number; y: number };
export type Box = { x: number; y: number; w: number; h: number };

/** How far from a line still counts as on it. */
export const inkHitSlack = 6;

const DEGREES = Math.PI / 180;

const middleOf = ({ x, y, w, h }: Box): Point => ({ x: x + w / 2, y: y + h / 2 });

/** Turns a point about another one. */
export function turned(point: Point, about: Point, degrees: number): Point {
  if (!degrees) return point;
  const cos = Math.cos(degrees * DEGREES);
  const sin = Math.sin(degrees * DEGREES);
  const dx = point.x - about.x;
  const dy = point.y - about.y;
  return { x: about.x + dx * cos - dy * sin, y: about.y + dx * sin + dy * cos };
}

/** Turns a point into the item's own frame, in which its box stands straight. */
export const intoBox = (item: ItemBox, x: number, y: number): Point =>
  turned({ x, y }, middleOf(item), -item.rot);

/** In the order `nw`, `ne`, `se`, `sw` of the box that is not turned. */
export function itemCorners(item: ItemBox): [nw: Point, ne: Point, se: Point, sw: Point] {
  const { x, y, w, h, rot } = item;
  const middle = middleOf(item);
  return [
    turned({ x, y }, middle, rot),
    turned({ x: x + w, y }, middle, rot),
    turned({ x: x + w, y: y + h }, middle, rot),
    turned({ x, y: y + h }, middle, rot),
  ];
}

export function itemBounds(item: ItemBox): Box {
  if (!item.rot) return { x: item.x, y: item.y, w: item.w, h: item.h };
  return boundsOf(itemCorners(item));
}

export function boundsOf(points: readonly Point[]): Box {
  const xs = points.map(({ x }) => x);
  const ys = points.map(({ y }) => y);
  const [x, y] = [Math.min(...xs), Math.min(...ys)];
  return { x, y, w: Math.max(...xs) - x, h: Math.max(...ys) - y };
}

export function union(a: Box, b: Box): Box {
  const [x, y] = [Math.min(a.x, b.x), Math.min(a.y, b.y)];
  return { x, y, w: Math.max(a.x + a.w, b.x + b.w) - x, h: Math.max(a.y + a.h, b.y + b.h) - y };
}

export const widened = ({ x, y, w, h }: Box, by: number): Box => ({
  x: x - by,
  y: y - by,
  w: w + by * 2,
  h: h + by * 2,
});

/** Whether two boxes share anything, be it an edge. */
export const meets = (a: Box, b: Box): boolean =>
  a.x <= b.x + b.w && b.x <= a.x + a.w && a.y <= b.y + b.h && b.y <= a.y + a.h;

export const holds = (box: Box, { x, y }: Point): boolean =>
  x >= box.x && x <= box.x + box.w && y >= box.y && y <= box.y + box.h;

function boundsWhere(items: Iterable<BoardItem>, counts: (item: BoardItem) => boolean): Box | null {
  let box: Box | null = null;
  for (const item of items) {
    if (item.deleted || !counts(item)) continue;
    const own = itemBounds(item);
    box = box ? union(box, own) : own;
  }
  return box;
}

export const itemsBounds = (items: Iterable<BoardItem>): Box | null => boundsWhere(items, () => true);

/** Of a frame, in board units: its label stands in it. */
const HEADING_HEIGHT = 200;

/**
 * What people put on the page. Frames are the page's order, and count only while they are all there is; but nobody reads a column
 * without its heading.
 */
export function contentBounds(items: Iterable<BoardItem>): Box | null {
  const all = [...items];
  const content = boundsWhere(all, ({ kind }) => kind !== 'frame');
  if (!content) return itemsBounds(all);
  const headings = all.flatMap((item) => {
    if (item.kind !== 'frame' || item.deleted || item.data.label.trim() === '') return [];
    const frame = itemBounds(item);
    return meets(frame, content) ? [{ ...frame, h: Math.min(frame.h, HEADING_HEIGHT) }] : [];
  });
  return headings.reduce(union, content);
}

export function segmentDistance(point: Point, a: Point, b: Point): number {
  const [dx, dy] = [b.x - a.x, b.y - a.y];
  const length = dx * dx + dy * dy;
  const along = length === 0 ? 0 : ((point.x - a.x) * dx + (point.y - a.y) * dy) / length;
  const t = Math.min(1, Math.max(0, along));
  return Math.hypot(point.x - a.x - t * dx, point.y - a.y - t * dy);
}

/** To the nearest of the lines between neighbours. */
function pathDistance(point: Point, path: readonly Point[]): number {
  let nearest = Number.POSITIVE_INFINITY;
  let before = path[0];
  for (const next of path) {
    nearest = Math.min(nearest, segmentDistance(point, before ?? next, next));
    before = next;
  }
  return nearest;
}

export const outlineDistance = (point: Point, corners: readonly Point[]): number =>
  pathDistance(point, [...corners, ...corners.slice(0, 1)]);

export function inkDistance(ink: ItemOf<'ink'>, x: number, y: number): number {
  const { points } = ink.data;
  const inside = intoBox(ink, x, y);
  const point = { x: inside.x - ink.x, y: inside.y - ink.y };
  let nearest = Number.POSITIVE_INFINITY;
  let before: Point | undefined;
  for (let index = 0; index + 2 < points.length; index += 3) {
    const next = { x: points[index] ?? 0, y: points[index + 1] ?? 0 };
    nearest = Math.min(nearest, segmentDistance(point, before ?? next, next));
    before = next;
  }
  return nearest;
}

/** The corners of a shape in a box that begins at 0, 0; of an ellipse many. */
export function shapeCorners({ w, h, data }: ItemOf<'shape'>): Point[] {
  switch (data.shape) {
    case 'diamond':
      return [
        { x: w / 2, y: 0 },
        { x: w, y: h / 2 },
        { x: w / 2, y: h },
        { x: 0, y: h / 2 },
      ];
    case 'triangle':
      return [
        { x: w / 2, y: 0 },
        { x: w, y: h },
        { x: 0, y: h },
      ];
    case 'ellipse':
      return Array.from({ length: 48 }, (_, k) => {
        const angle = (k * 2 * Math.PI) / 48;
        return { x: w / 2 + (w / 2) * Math.cos(angle), y: h / 2 + (h / 2) * Math.sin(angle) };
      });
    case 'line':
    case 'arrow':
      return [
        { x: 0, y: 0 },
        { x: w, y: h },
      ];
    case 'rect':
      return [
        { x: 0, y: 0 },
        { x: w, y: 0 },
        { x: w, y: h },
        { x: 0, y: h },
      ];
    default:
      throw data.shape satisfies never;
  }
}

export function shapeOutlineDistance(shape: ItemOf<'shape'>, x: number, y: number): number {
  const inside = intoBox(shape, x, y);
  return outlineDistance({ x: inside.x - shape.x, y: inside.y - shape.y }, shapeCorners(shape));
}

export function hitsItem(item: BoardItem, x: number, y: number): boolean {
  if (item.kind !== 'ink') return holds(item, intoBox(item, x, y));
  return isOnInk(item, x, y, inkHitSlack);
}

/** Whether a point is on a stroke or not farther than `slack` beside it. */
export function isOnInk(ink: ItemOf<'ink'>, x: number, y: number, slack: number): boolean {
  const reach = (ink.data.width || 4) / 2 + slack;
  return holds(widened(ink, reach), intoBox(ink, x, y)) && inkDistance(ink, x, y) <= reach;
}

/** The topmost item there; between equals the later one. */
export function itemAt(items: Iterable<BoardItem>, x: number, y: number): BoardItem | null {
  let top: BoardItem | null = null;
  for (const item of items) {
    if (!item.deleted && (!top || item.z >= top.z) && hitsItem(item, x, y)) top = item;
  }
  return top;
}

export const itemsInRect = (items: Iterable<BoardItem>, rect: Box): BoardItem[] =>
  Array.from(items).filter((item) => !item.deleted && meets(itemBounds(item), rect));

/**
 * Whether something lies on a column, and moves with it: by its place alone, since nobody ever says so. What is larger than the
 * column, such as a line through all of them, only happens to cross it.
 */
export function liesOn(frame: ItemOf<'frame'>, item: BoardItem): boolean {
  if (item.pageId !== frame.pageId || !holds(frame, intoBox(frame, item.x + item.w / 2, item.y + item.h / 2)))
    return false;
  const [{ w, h }, own] = [itemBounds(frame), itemBounds(item)];
  return own.w <= w && own.h <= h && (own.w < w || own.h < h);
}

/** Ids of the strokes that were drawn onto a note, and move with it. */
export function inksOnNote(items: Iterable<BoardItem>, note: BoardItem): string[] {
  if (note.kind !== 'note' || note.deleted) return [];
  const paper = widened(itemBounds(note), 4);
  const ids: string[] = [];
  for (const item of items) {
    if (item.kind !== 'ink' || item.deleted || item.pageId !== note.pageId) continue;
    if (item.groupId !== null || item.z <= note.z) continue;
    const { x, y, w, h } = itemBounds(item);
    if (holds(paper, { x, y }) && holds(paper, { x: x + w, y: y + h })) ids.push(item.id);
  }
  return ids;
}

/** Whether nothing would be lost with a note: no text, no votes, no ink on it. */
export const isEmptyNote = (items: Iterable<BoardItem>, note: BoardItem, text: string): boolean =>
  note.kind === 'note' &&
  !note.deleted &&
  text.trim() === '' &&
  Object.keys(note.data.votes).length === 0 &&
  inksOnNote(items, note).length === 0;
