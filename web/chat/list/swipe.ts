/** How far a finger has pulled a message aside to answer it. Forward is where the text runs to. */

export type Swipe = {
  phase: 'idle' | 'watching' | 'swiping' | 'cancelled';
  x0: number;
  y0: number;
  /** How far the row is drawn aside. */
  dx: number;
  /** Letting go now begins an answer. */
  armed: boolean;
};

type Point = { x: number; y: number };

/** There the system's own gesture goes back a page. */
const EDGE = 24;
const CANCEL_AFTER = 10;
const START_AFTER = 8;
const ARMED_FROM = 58;
const FURTHEST = 84;
const RESISTANCE = 0.9;

export const NO_SWIPE: Swipe = { phase: 'idle', x0: 0, y0: 0, dx: 0, armed: false };

export function swipeStart({ x, y }: Point, screenWidth: number, isRtl: boolean): Swipe {
  const isAtEdge = isRtl ? x > screenWidth - EDGE : x < EDGE;
  return { ...NO_SWIPE, phase: isAtEdge ? 'cancelled' : 'watching', x0: x, y0: y };
}

export function swipeMove(swipe: Swipe, { x, y }: Point, isRtl: boolean): Swipe {
  const { phase, x0, y0 } = swipe;
  if (phase === 'idle' || phase === 'cancelled') return swipe;
  const forward = isRtl ? x0 - x : x - x0;
  const vertical = Math.abs(y - y0);
  if (phase === 'watching') {
    if (vertical > CANCEL_AFTER && vertical > forward) return { ...swipe, phase: 'cancelled' };
    if (forward <= START_AFTER || forward <= 1.5 * vertical) return swipe;
  }
  const dx = Math.min(FURTHEST, Math.max(0, RESISTANCE * forward));
  return { ...swipe, phase: 'swiping', dx, armed: forward >= ARMED_FROM };
}

export const swipeFires = ({ phase, armed }: Swipe): boolean => phase === 'swiping' && armed;
