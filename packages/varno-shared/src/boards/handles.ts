/** The handles of a selected item: where they are, which one is grabbed, and what dragging one does. */
import type { BoardItem, ItemBox } from '../records/boards.ts';
import { intoBox, itemCorners, type Point, turned } from './item-geometry.ts';

export const allHandles = ['nw', 'n', 'ne', 'e', 'se', 's', 'sw', 'w', 'rot'] as const;
export type Handle = (typeof allHandles)[number];

/** How close one has to come, in screen pixels: a finger covers what it points at. */
export function handleRadii(pointerType: string): { corner: number; side: number } {
  if (pointerType === 'touch') return { corner: 24, side: 16 };
  return pointerType === 'pen' ? { corner: 18, side: 12 } : { corner: 10, side: 6 };
}

/**
 * Ink can only be turned here, and a line or arrow keeps just its two ends and the turning handle,
 * since height means nothing to it.
 */
export function itemHandles(item: BoardItem): readonly Handle[] {
  if (item.kind === 'ink') return ['rot'];
  const isLine = item.kind === 'shape' && (item.data.shape === 'line' || item.data.shape === 'arrow');
  return isLine ? ['w', 'e', 'rot'] : allHandles;
}

/** The handle for turning stands so far above the box, in screen pixels. */
const ROTATION_DISTANCE = 32;

/**
 * The result is in board units. The offset of the turning handle is divided by the zoom, so at
 * zoom 2 it is 16 units and still 32 pixels. It is turned about the origin as a bare direction and
 * then added to the top middle, so it leans with the item.
 */
export function handlePositions(item: ItemBox, zoom: number): Record<Handle, Point> {
  const [nw, ne, se, sw] = itemCorners(item);
  const between = (a: Point, b: Point) => ({ x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 });
  const n = between(nw, ne);
  const above = turned({ x: 0, y: -ROTATION_DISTANCE / zoom }, { x: 0, y: 0 }, item.rot);
  return {
    nw,
    ne,
    se,
    sw,
    n,
    e: between(ne, se),
    s: between(sw, se),
    w: between(nw, sw),
    rot: { x: n.x + above.x, y: n.y + above.y },
  };
}

const CORNERS = ['nw', 'ne', 'se', 'sw'] as const;

/**
 * Tries the turning handle first, then corners, then sides. A corner within reach therefore wins
 * even when a side is nearer, and null means that no allowed handle was hit.
 */
export function handleAt(
  item: ItemBox,
  zoom: number,
  point: Point,
  allowed: readonly Handle[],
  pointerType: string,
): Handle | null {
  const radii = handleRadii(pointerType);
  // Pixels become board units here: a touch reach of 24 is 12 units at zoom 2.
  const reach = radii.corner / zoom;
  const positions = handlePositions(item, zoom);
  const distance = (handle: Handle) =>
    Math.hypot(positions[handle].x - point.x, positions[handle].y - point.y);
  if (allowed.includes('rot') && distance('rot') <= reach) return 'rot';
  const corners = CORNERS.filter((corner) => allowed.includes(corner) && distance(corner) <= reach);
  return (
    corners.toSorted((a, b) => distance(a) - distance(b))[0] ??
    sideAt(item, radii.side / zoom, point, allowed)
  );
}

/** Inside the item a side reaches a quarter of the way at most, or thin items could not be moved any more. */
function sideAt(item: ItemBox, reach: number, point: Point, allowed: readonly Handle[]): Handle | null {
  const { w, h } = item;
  // Brought into the unturned frame of the item, so that plain comparisons do for a turned one.
  // `u` and `v` then count from its middle.
  const inside = intoBox(item, point.x, point.y);
  const u = inside.x - item.x - w / 2;
  const v = inside.y - item.y - h / 2;
  // `beyond` is negative inside the item. With a width of 20 and a reach of 6, a side takes 5
  // units inside and 6 outside, which leaves the middle 10 for moving.
  const isAt = (beyond: number, size: number) => beyond >= -Math.min(reach, size / 4) && beyond <= reach;
  const alongHeight = Math.abs(v) <= h / 2 + reach;
  const alongWidth = Math.abs(u) <= w / 2 + reach;
  const sides: { handle: Handle; beyond: number; isNear: boolean }[] = [
    { handle: 'e', beyond: u - w / 2, isNear: alongHeight && isAt(u - w / 2, w) },
    { handle: 'w', beyond: -w / 2 - u, isNear: alongHeight && isAt(-w / 2 - u, w) },
    { handle: 's', beyond: v - h / 2, isNear: alongWidth && isAt(v - h / 2, h) },
    { handle: 'n', beyond: -h / 2 - v, isNear: alongWidth && isAt(-h / 2 - v, h) },
  ];
  const near = sides.filter(({ handle, isNear }) => isNear && allowed.includes(handle));
  // On a small item several sides can be near at once, and the closest edge wins.
  return near.toSorted((a, b) => Math.abs(a.beyond) - Math.abs(b.beyond))[0]?.handle ?? null;
}

/** The side or corner across from the handle stays where it is. */
export function resizeBox(item: ItemBox, handle: Handle, point: Point, smallest = 20): ItemBox {
  const { x, y, w, h, rot } = item;
  const middle = { x: x + w / 2, y: y + h / 2 };
  const inside = intoBox(item, point.x, point.y);
  const along = (
    towards: number,
    size: number,
    centre: number,
    at: number,
  ): [size: number, centre: number] => {
    if (towards === 0) return [size, centre];
    // `fixed` is the edge that stays. For x 0 and width 100, dragging `e` to 150 gives width 150
    // and centre 75. Dragging `w` to 90 would leave 10, so the width stops at 20 with centre 90:
    // the box never flips over.
    const fixed = centre - (towards * size) / 2;
    const next = Math.max(smallest, towards * (at - fixed));
    return [next, fixed + (towards * next) / 2];
  };
  const sense = (less: string, more: string) => {
    if (handle === 'rot') return 0;
    if (handle.includes(less)) return -1;
    return handle.includes(more) ? 1 : 0;
  };
  const [width, cx] = along(sense('w', 'e'), w, middle.x, inside.x);
  const [height, cy] = along(sense('n', 's'), h, middle.y, inside.y);
  // The new centre was found in the unturned frame of the old box, so it has to be turned about
  // the old middle. Without this the fixed edge of a turned item would drift while dragging.
  const centre = turned({ x: cx, y: cy }, middle, rot);
  return { x: centre.x - width / 2, y: centre.y - height / 2, w: width, h: height, rot };
}
