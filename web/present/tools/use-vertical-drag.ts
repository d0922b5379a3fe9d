/*
 * Tells a vertical drag from a click by comparing where the pointer went down with where it came
 * up.
 */
import { type MouseEvent, type PointerEvent, useRef } from 'react';

/**
 * A shorter way counts as a click: 29 pixels do nothing here, 30 are a drag.
 */
const LEAST_PIXELS = 30;

/** For a grip that is dragged up or down. The click that follows a drag is none. */
export function useVerticalDrag(onDrag: (way: 'up' | 'down') => void) {
  const from = useRef<number | null>(null);
  const wasDragged = useRef(false);
  return {
    onPointerDown: ({ clientY, currentTarget, pointerId }: PointerEvent) => {
      from.current = clientY;
      wasDragged.current = false;
      // Without capture, a pointer let go outside the grip would never report back.
      currentTarget.setPointerCapture?.(pointerId);
    },
    onPointerUp: ({ clientY }: PointerEvent) => {
      const way = clientY - (from.current ?? clientY);
      from.current = null;
      if (Math.abs(way) < LEAST_PIXELS) return;
      wasDragged.current = true;
      onDrag(way < 0 ? 'up' : 'down');
    },
    onClickCapture: (event: MouseEvent) => {
      if (wasDragged.current) event.stopPropagation();
      wasDragged.current = false;
    },
  };
}
