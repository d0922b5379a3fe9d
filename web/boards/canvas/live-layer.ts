/** The upper canvas: what the others do right now, what is being drawn or dragged here, and the handles. */
import { handlePositions, itemHandles } from '#shared/boards/handles.ts';
import type { Point } from '#shared/boards/item-geometry.ts';
import { BOARD_ACCENT } from '#shared/boards/paint/colours.ts';
import { drawPresence } from '#shared/boards/paint/paint-presence.ts';
import { boardToScreen, type Viewport } from '#shared/boards/view.ts';
import type { BoardItem } from '#shared/records/boards.ts';
import type { Gesture } from '../gestures/gesture.ts';
import type { BoardStoreState } from '../store/state.ts';

/** Fingers need more. */
const HANDLE_SIZE = matchMedia('(pointer: coarse)').matches ? 13 : 9;
/**
 * Used under a transform that holds nothing but `dpr`, so the circle has the same size at every
 * zoom.
 */
const ERASER_RADIUS = 12;

export type LivePicture = {
  state: BoardStoreState;
  view: Viewport;
  dpr: number;
  isDark: boolean;
  gesture: Gesture | null;
  /** The item whose handles show. */
  handled: BoardItem | null;
  /** Where the eraser is, in board units. */
  eraser: Point | null;
};

/** Whether there is nothing to draw. An empty canvas that stays empty costs nothing, also while the view moves. */
export const isEmptyPicture = ({ state, gesture, handled, eraser }: LivePicture): boolean =>
  !gesture?.draw && !handled && !eraser && state.live.cursors.size === 0 && state.live.inks.size === 0;

export function drawLiveLayer(paper: CanvasRenderingContext2D, picture: LivePicture): void {
  const { state, view, dpr, isDark, gesture, handled, eraser } = picture;
  // Canvas pixels per board unit: at zoom 2 and a `dpr` of 1.5, one unit takes 3 pixels.
  const scale = view.z * dpr;
  // `clearRect` obeys the current transform, and the last frame left its own behind. Without this
  // reset the wrong part would be cleared.
  paper.setTransform(1, 0, 0, 1, 0, 0);
  paper.clearRect(0, 0, paper.canvas.width, paper.canvas.height);
  drawPresence(paper, liveOf(state), view, state.people, state.pageId, {
    dpr,
    dark: isDark,
    namesHidden: state.board?.namesHidden,
  });
  // Lets the gesture draw in board units. With `view.x` 100 and scale 3, a point at x 110 lands on
  // pixel 30.
  paper.setTransform(scale, 0, 0, scale, -view.x * scale, -view.y * scale);
  // Styles, clips or transforms that a gesture sets end with it and do not reach the handles.
  paper.save();
  gesture?.draw?.(paper);
  paper.restore();
  // Zoom leaves the transform here, because `boardToScreen` already puts it into the positions.
  // Sizes from now on are screen pixels.
  paper.setTransform(dpr, 0, 0, dpr, 0, 0);
  if (handled) drawHandles(paper, handled, view);
  if (eraser) drawEraser(paper, boardToScreen(view, eraser.x, eraser.y), isDark);
}

/** Whoever follows somebody and wants only their work sees nobody else. */
function liveOf({ live, following, onlyTheirs }: BoardStoreState): BoardStoreState['live'] {
  // Both must hold for a filter; otherwise the store's own maps are passed on, not copies.
  if (!following || !onlyTheirs) return live;
  return {
    cursors: new Map([...live.cursors].filter(([personId]) => personId === following)),
    inks: new Map([...live.inks].filter(([, { personId }]) => personId === following)),
  };
}

function drawHandles(paper: CanvasRenderingContext2D, item: BoardItem, view: Viewport): void {
  const positions = handlePositions(item, view.z);
  const at = (handle: keyof typeof positions) =>
    boardToScreen(view, positions[handle].x, positions[handle].y);
  // The line to the turning handle comes before the handles, so that their white fill lies over it
  // where they meet.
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
    // The name picks the shape: with a size of 9, `rot` is a circle of radius 8, a one-letter
    // handle a circle of radius 3.6, and a longer name a square of 9 centred on its point.
    if (handle === 'rot') paper.arc(x, y, HANDLE_SIZE - 1, 0, Math.PI * 2);
    else if (handle.length === 1) paper.arc(x, y, HANDLE_SIZE * 0.4, 0, Math.PI * 2);
    else paper.rect(x - HANDLE_SIZE / 2, y - HANDLE_SIZE / 2, HANDLE_SIZE, HANDLE_SIZE);
    // Filled first, as the fill would otherwise cover the inner half of the outline.
    paper.fill();
    paper.stroke();
  }
}

function drawEraser(paper: CanvasRenderingContext2D, { x, y }: Point, isDark: boolean): void {
  paper.strokeStyle = isDark ? '#e8e2f3' : '#241b33';
  paper.lineWidth = 1.5;
  paper.beginPath();
  paper.arc(x, y, ERASER_RADIUS, 0, Math.PI * 2);
  paper.stroke();
}
