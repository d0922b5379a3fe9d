import type { Box } from '#shared/boards/item-geometry.ts';
import { boxOnScreen, clamp, type Viewport } from '#shared/boards/view.ts';
import type { BoardItem } from '#shared/records/boards.ts';
import { keyboardInset } from '#web/foundation/host/keyboard-inset.ts';
import { isPhoneLayout } from '#web/foundation/look/narrow-layout.ts';
import { stageSize, TOOLS_HEIGHT } from '../canvas/stage-size.ts';
import type { BoardStore } from '../store/board-store.ts';

/** The smallest letters of a new note are as large as others on a phone then, and a smaller one is as wide as that. */
const READABLE_ZOOM = 0.5;
const READABLE_WIDTH = 200;
/** Around what is written, in screen pixels; above it stands what the person has to know. */
const SIDE = 16;
const ABOVE = 140;
/** Above a keyboard on the screen, there is one bar of tools. */
const ABOVE_KEYBOARD = 72;

const readableZoom = ({ w }: BoardItem, stageWidth: number): number =>
  Math.min(Math.max(READABLE_ZOOM, READABLE_WIDTH / w), (stageWidth - 2 * SIDE) / w);

/**
 * A phone shows a page so small that nobody could read what they write. Answers what leads back to where one was, unless
 * one has moved on since.
 */
export function lookCloser(store: BoardStore, item: BoardItem): () => void {
  const before = store.getState().viewport;
  const { width } = stageSize();
  const { kind, x, y, w } = item;
  const z = readableZoom(item, width);
  // A text on its own is as large as the page was when it was begun.
  if (kind === 'text' || !isPhoneLayout() || before.z >= z) return () => {};
  const closer = { x: x + w / 2 - width / 2 / z, y: y - ABOVE / z, z };
  store.setViewport(closer);
  return () => {
    const now = store.getState().viewport;
    // The keyboard moves the page up and down.
    if (now.z === closer.z && now.x === closer.x) store.setViewport(before);
  };
}

/**
 * Where an item is written, in screen pixels. On a large screen the page stays where it is: what would be too small to read
 * is written larger, over its place.
 */
export function writtenBox(view: Viewport, item: BoardItem): Box {
  const shown = boxOnScreen(view, item);
  const { width, height } = stageSize();
  const keyboard = keyboardInset();
  const lowest = height - (keyboard > 0 ? keyboard + ABOVE_KEYBOARD : TOOLS_HEIGHT);
  const z = Math.min(readableZoom(item, width), (lowest - SIDE) / item.h);
  if (item.kind === 'text' || isPhoneLayout() || view.z >= z) return shown;
  const [w, h] = [item.w * z, item.h * z];
  const x = clamp(shown.x + (shown.w - w) / 2, SIDE, width - SIDE - w);
  return { x, y: clamp(shown.y + (shown.h - h) / 2, SIDE, lowest - h), w, h };
}
