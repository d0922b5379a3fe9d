/**
 * A canvas over the paper. Whatever changes on it is put on the screen as a whole, so it is only as large as what there
 * is to draw: the line then follows the pen also without a graphics card.
 */
import type { Box } from '#shared/boards/item-geometry.ts';
import type { Viewport } from '#shared/boards/view.ts';

/** It grows and shrinks in steps, in screen pixels. */
const STEP = 128;
const NOWHERE: Box = { x: 0, y: 0, w: 0, h: 0 };

type Size = { w: number; h: number; dpr: number };

export function createOverlay(canvas: HTMLCanvasElement) {
  // Shown sooner than the page around it, where the browser can.
  const paper = canvas.getContext('2d', { desynchronized: true });
  /** What it covers of the board, in screen pixels. */
  let region = NOWHERE;

  function cover(next: Box, dpr: number): void {
    const isSame = next.x === region.x && next.y === region.y && next.w === region.w && next.h === region.h;
    if (isSame) return;
    region = next;
    canvas.width = Math.max(1, Math.round(next.w * dpr));
    canvas.height = Math.max(1, Math.round(next.h * dpr));
    Object.assign(canvas.style, {
      inset: `${next.y}px auto auto ${next.x}px`,
      width: `${next.w}px`,
      height: `${next.h}px`,
    });
  }

  return {
    /** Another screen has other pixels. */
    reset: () => {
      region = NOWHERE;
    },

    /**
     * `needed`: what `draw` touches, in screen pixels; null when there is nothing to draw. An empty canvas that stays
     * empty costs nothing, also while the view moves.
     */
    show: (
      needed: Box | null,
      view: Viewport,
      size: Size,
      draw: (paper: CanvasRenderingContext2D, view: Viewport) => void,
    ): void => {
      const isEmpty = needed === null;
      if (canvas.hidden !== isEmpty) canvas.hidden = isEmpty;
      if (!paper || !needed) return;
      cover(inSteps(needed, size), size.dpr);
      paper.setTransform(1, 0, 0, 1, 0, 0);
      paper.clearRect(0, 0, canvas.width, canvas.height);
      // It looks at its own part of what the board shows.
      draw(paper, { x: view.x + region.x / view.z, y: view.y + region.y / view.z, z: view.z });
    },
  };
}

function inSteps({ x, y, w, h }: Box, size: Size): Box {
  const within = (at: number, most: number) => Math.min(Math.max(0, at), most);
  const left = within(Math.floor(x / STEP) * STEP, size.w);
  const top = within(Math.floor(y / STEP) * STEP, size.h);
  const right = within(Math.ceil((x + w) / STEP) * STEP, size.w);
  const bottom = within(Math.ceil((y + h) / STEP) * STEP, size.h);
  return { x: left, y: top, w: right - left, h: bottom - top };
}
