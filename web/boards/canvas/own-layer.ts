/** The topmost canvas: what is being drawn or dragged here, and the handles. */
import { handlePositions, itemHandles } from '#shared/boards/handles.ts';
import { type Box, itemBounds, type Point, union, widened } from '#shared/boards/item-geometry.ts';
import { BOARD_ACCENT } from '#shared/boards/paint/colours.ts';
import { boardToScreen, boxOnScreen, type Viewport } from '#shared/boards/view.ts';
import type { BoardItem } from '#shared/records/boards.ts';
import type { Gesture } from '../gestures/gesture.ts';

/** Fingers need more. */
const HANDLE_SIZE = matchMedia('(pointer: coarse)').matches ? 13 : 9;
const ERASER_RADIUS = 12;
/** Handles stand beside their item, in screen pixels. */
const AROUND_ITEM = 60;

type OwnPicture = {
  gesture: Gesture | null;
  /** The item whose handles show. */
  handled: BoardItem | null;
  /** Where the eraser is, in board units. */
  eraser: Point | null;
};

/** What it covers of the screen; null when there is nothing to draw. */
export function reachOfOwn(
  { gesture, handled, eraser }: OwnPicture,
  view: Viewport,
  { w, h }: { w: number; h: number },
): Box | null {
  // A gesture that draws but cannot tell how far it reaches may touch anything, so the whole
  // screen is taken.
  if (gesture?.draw && !gesture.reach) return { x: 0, y: 0, w, h };
  const boxes: Box[] = [];
  if (gesture?.reach) boxes.push(boxOnScreen(view, gesture.reach()));
  // Widened after the change to screen pixels, so the margin does not shrink or grow with the
  // zoom.
  if (handled) boxes.push(widened(boxOnScreen(view, itemBounds(handled)), AROUND_ITEM));
  // A point without size, given a margin of 24 pixels. The circle needs 12.75: its radius of 12
  // and half of the 1.5 stroke.
  if (eraser) boxes.push(widened(boxOnScreen(view, { ...eraser, w: 0, h: 0 }), ERASER_RADIUS * 2));
  // `reduce` without a start value throws on an empty list, hence the check of the length.
  return boxes.length > 0 ? boxes.reduce(union) : null;
}

/**
 * Clears nothing itself, so the canvas has to be empty before. `view` must belong to this canvas:
 * its corner falls on pixel 0.
 */
export function drawOwn(
  paper: CanvasRenderingContext2D,
  { gesture, handled, eraser }: OwnPicture,
  view: Viewport,
  dpr: number,
  isDark: boolean,
): void {
  const scale = view.z * dpr;
  paper.setTransform(scale, 0, 0, scale, -view.x * scale, -view.y * scale);
  // Whatever the gesture changes on the context is undone before the handles are drawn.
  paper.save();
  gesture?.draw?.(paper);
  paper.restore();
  // Handles and eraser are placed in screen pixels, so just `dpr` is left to scale by.
  paper.setTransform(dpr, 0, 0, dpr, 0, 0);
  if (handled) drawHandles(paper, handled, view);
  if (eraser) drawEraser(paper, boardToScreen(view, eraser.x, eraser.y), isDark);
}

function drawHandles(paper: CanvasRenderingContext2D, item: BoardItem, view: Viewport): void {
  // The positions are in board units but depend on the zoom, and `at` brings them to the screen.
  const positions = handlePositions(item, view.z);
  const at = (handle: keyof typeof positions) =>
    boardToScreen(view, positions[handle].x, positions[handle].y);
  const [top, turn] = [at('n'), at('rot')];
  paper.strokeStyle = BOARD_ACCENT;
  paper.fillStyle = '#ffffff';
  paper.lineWidth = 1.5;
  paper.beginPath();
  paper.moveTo(top.x, top.y);
  paper.lineTo(turn.x, turn.y);
  paper.stroke();
  for (const handle of itemHandles(item)) {
    const { x, y } = at(handle);
    paper.beginPath();
    // At a size of 13 for fingers, `rot` gets radius 12, one-letter handles 5.2, and the rest are
    // squares of 13.
    if (handle === 'rot') paper.arc(x, y, HANDLE_SIZE - 1, 0, Math.PI * 2);
    else if (handle.length === 1) paper.arc(x, y, HANDLE_SIZE * 0.4, 0, Math.PI * 2);
    else paper.rect(x - HANDLE_SIZE / 2, y - HANDLE_SIZE / 2, HANDLE_SIZE, HANDLE_SIZE);
    paper.fill();
    paper.stroke();
  }
}

/**
 * `x` and `y` are screen pixels already. The circle is stroked and not filled, so what lies under
 * it stays visible.
 */
function drawEraser(paper: CanvasRenderingContext2D, { x, y }: Point, isDark: boolean): void {
  paper.strokeStyle = isDark ? '#e8e2f3' : '#241b33';
  paper.lineWidth = 1.5;
  paper.beginPath();
  paper.arc(x, y, ERASER_RADIUS, 0, Math.PI * 2);
  paper.stroke();
}
