/** Two fingers on a page look closer. */
import type { PointerEvent } from 'react';
import { MOST_STAGE_ZOOM, pinchView, type ZoomView } from '../public/slides/zoom-view.ts';
import { type At, type PageSize, type Spot, spotIn } from './spots.ts';

/** What shows now, and where: the `frame` of the `SlideView`. */
type Shown = { page: PageSize; view: ZoomView | null; frame: () => Element | null };
type Pinch = Shown & {
  fingers: readonly [number, number];
  /** Where they were when it began. */
  from: readonly [Spot, Spot];
  now: ZoomView | null;
};
type Finger = Pick<PointerEvent, 'pointerId' | keyof At>;

/** `onZoom` hears of each change, and with `isOver` of the last one. */
export function createPinch(onZoom: (view: ZoomView | null, isOver: boolean) => void) {
  const fingers = new Map<number, At>();
  let pinch: Pinch | null = null;

  function begin(shown: Shown): void {
    const [[one, atOne] = [], [other, atOther] = []] = fingers;
    // More of them than two change nothing.
    if (pinch || fingers.size > 2 || one === undefined || other === undefined || !atOne || !atOther) return;
    const [from, to] = [atOne, atOther].map((at) => spotIn(shown.frame(), shown.page, at));
    if (from && to) pinch = { ...shown, fingers: [one, other], from: [from, to], now: shown.view };
  }

  return {
    /** Answers whether there is another one already. */
    down: (finger: Finger, shown: Shown): boolean => {
      fingers.set(finger.pointerId, finger);
      if (fingers.size > 1) begin(shown);
      return fingers.size > 1;
    },
    /** Answers whether two of them look closer now. */
    move: (finger: Finger): boolean => {
      if (fingers.has(finger.pointerId)) fingers.set(finger.pointerId, finger);
      if (!pinch) return false;
      const { frame, page, from, view } = pinch;
      const [one, other] = pinch.fingers.map((id) => {
        const at = fingers.get(id);
        return at && spotIn(frame(), page, at);
      });
      if (one && other) {
        pinch.now = pinchView(view, ...from, one, other, page, MOST_STAGE_ZOOM);
        onZoom(pinch.now, false);
      }
      return true;
    },
    /** Answers whether two of them looked closer until now. */
    up: (pointerId: number): boolean => {
      fingers.delete(pointerId);
      if (!pinch) return false;
      if (pinch.fingers.includes(pointerId)) {
        onZoom(pinch.now, true);
        pinch = null;
      }
      return true;
    },
    /** They were a resting hand: what showed before shows again. */
    forget: () => {
      fingers.clear();
      if (pinch) onZoom(pinch.view, true);
      pinch = null;
    },
  };
}
