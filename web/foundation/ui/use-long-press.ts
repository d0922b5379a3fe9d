import { type MouseEvent, type PointerEvent, type SyntheticEvent, useEffect, useRef } from 'react';

export const longPressMs = 500;
export const longPressSlopPx = 10;

type Options = {
  ms?: number;
  vibrateMs?: number;
  /** Whether a press there may become a long one. */
  accepts?: (event: PointerEvent) => boolean;
};

type Press = { target: Element; x: number; y: number; timer: ReturnType<typeof setTimeout> };

/**
 * Handlers for an element that answers a long press. `onPress` gets what was pressed inside it, so that one element can
 * listen for a whole list.
 */
export function useLongPress(
  onPress: (target: Element) => void,
  { ms = longPressMs, vibrateMs = 12, accepts = () => true }: Options = {},
) {
  const latest = useRef(onPress);
  useEffect(() => {
    latest.current = onPress;
  });
  const waiting = useRef<Press>(undefined);
  /** The press was a long one: the click that ends it does nothing. */
  const isDone = useRef(false);

  function cancel() {
    clearTimeout(waiting.current?.timer);
    waiting.current = undefined;
  }
  useEffect(() => () => clearTimeout(waiting.current?.timer), []);

  function fire() {
    const press = waiting.current;
    if (!press) return;
    cancel();
    isDone.current = true;
    navigator.vibrate?.(vibrateMs);
    latest.current(press.target);
  }
  return {
    onPointerDown: (event: PointerEvent) => {
      isDone.current = false;
      cancel();
      const { pointerType, button, clientX: x, clientY: y, target } = event;
      if ((pointerType === 'mouse' && button !== 0) || !accepts(event)) return;
      waiting.current = { target: target as Element, x, y, timer: setTimeout(fire, ms) };
    },
    onPointerMove: ({ clientX, clientY }: PointerEvent) => {
      const press = waiting.current;
      if (press && Math.hypot(clientX - press.x, clientY - press.y) > longPressSlopPx) cancel();
    },
    onPointerUp: cancel,
    onPointerCancel: cancel,
    onPointerLeave: cancel,
    onClickCapture: (event: MouseEvent) => {
      // A click without a count comes from the keyboard.
      if (!isDone.current || event.detail === 0) return;
      isDone.current = false;
      event.preventDefault();
      event.stopPropagation();
    },
    onContextMenu: (event: SyntheticEvent) => {
      if (!waiting.current && !isDone.current) return;
      event.preventDefault();
      fire();
    },
    onDragStart: (event: SyntheticEvent) => {
      if (waiting.current || isDone.current) event.preventDefault();
    },
  };
}
