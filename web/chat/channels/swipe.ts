/** How a list row follows a finger that pulls it aside, and when it stays open. Distances are pixels toward its start. */

const OPEN = 88;
const MOST = 112;
/** A finger that has not gone further only taps. */
const SLACK = 8;

type Point = { x: number; y: number };

export type Swipe = {
  start: Point;
  /** How far the row was open when the finger came. */
  from: number;
  /** `scroll`: the rest of the movement is the list's. */
  way: 'unknown' | 'aside' | 'scroll';
};

export function swipeMoved(swipe: Swipe, { x, y }: Point): Swipe {
  if (swipe.way !== 'unknown') return swipe;
  const [aside, along] = [Math.abs(x - swipe.start.x), Math.abs(y - swipe.start.y)];
  if (aside > SLACK && aside > along) return { ...swipe, way: 'aside' };
  return along > SLACK ? { ...swipe, way: 'scroll' } : swipe;
}

/** `forward`: 1 where lines run to the right, -1 where they run to the left. */
export const distanceAt = ({ start, from }: Swipe, { x }: Point, forward: number): number =>
  Math.min(MOST, Math.max(0, from + (start.x - x) * forward));

export const restingDistance = (distance: number): number => (distance > OPEN / 2 ? OPEN : 0);
