/** What one press on the board does, from its beginning to its end. There is at most one at a time. */

import type { Box, Point } from '#shared/boards/item-geometry.ts';
import type { BoardRights } from '#shared/boards/rights.ts';
import type { Viewport } from '#shared/boards/view.ts';
import type { BoardItem } from '#shared/records/boards.ts';
import type { BoardTool } from '../board-tool.ts';
import type { ItemsLayer } from '../canvas/items-layer.ts';
import type { BoardStore } from '../store/board-store.ts';

export type Gesture = {
  kind: 'pan' | 'pinch' | 'ink' | 'erase' | 'marquee' | 'move' | 'resize' | 'rotate' | 'place';
  /** Null for several fingers. */
  pointerId: number | null;
  pointerType: string;
  move: (event: PointerEvent) => void;
  /** The pointer was lifted, or (`isCancelled`) taken away by the system. */
  end: (isCancelled: boolean) => void;
  /** Something else takes over: nothing of it stays. */
  drop: () => void;
  /** Onto the upper canvas, in board units. */
  draw?: (paper: CanvasRenderingContext2D) => void;
  /** What `draw` may touch, in board units. Without it that may be anything. */
  reach?: () => Box;
  /** The item as it looks now, for its handles. */
  shown?: () => BoardItem;
};

/** What gestures work with. Everything is read when it is needed: much may have changed since the press. */
export type Desk = {
  store: BoardStore;
  element: HTMLElement;
  items: ItemsLayer;
  tool: () => BoardTool;
  rights: () => BoardRights;
  isDark: () => boolean;
  view: () => Viewport;
  size: () => { w: number; h: number };
  /** A view that the person chose: kept on the page, and told to those who follow. */
  setView: (view: Viewport) => void;
  /** In screen pixels from the corner of the board. */
  screenPoint: (at: { x: number; y: number }) => Point;
  /** In board units. */
  boardPoint: (at: { x: number; y: number }) => Point;
  /** The live items of the page, from the lowest to the topmost. */
  pageItems: () => readonly BoardItem[];
  /** The upper canvas shows something else. */
  redraw: () => void;
  editItem: (id: string) => void;
  placed: (kind: 'note' | 'text', pointerType: string) => void;
};

export const clientPoint = ({ clientX, clientY }: PointerEvent): Point => ({ x: clientX, y: clientY });

/** A press that moves less is a tap, in screen pixels. */
export const DRAG_SLOP = 6;
