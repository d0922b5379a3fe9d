import { type MouseEvent, type SyntheticEvent, useEffect, useRef } from 'react';

const LONG_PRESS_MS = 550;

/**
 * Handlers for a Send button that opens the choice of a later time when it is pressed for long, or by its context menu.
 * The text box keeps the focus.
 */
export function useLongPressSchedule(enabled: boolean, open: () => void) {
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  /** The press has opened the choice: the click that ends it sends nothing. */
  const opened = useRef(false);
  const stopWaiting = () => clearTimeout(timer.current);
  useEffect(() => () => clearTimeout(timer.current), []);

  function openNow() {
    opened.current = true;
    open();
  }
  return {
    onPointerDown: (event: SyntheticEvent) => {
      event.preventDefault();
      stopWaiting();
      opened.current = false;
      if (enabled) timer.current = setTimeout(openNow, LONG_PRESS_MS);
    },
    onMouseDown: (event: SyntheticEvent) => event.preventDefault(),
    onPointerUp: stopWaiting,
    onPointerLeave: stopWaiting,
    onPointerCancel: stopWaiting,
    onContextMenu: (event: SyntheticEvent) => {
      event.preventDefault();
      stopWaiting();
      if (enabled) openNow();
    },
    onClickCapture: (event: MouseEvent) => {
      // A click without a count comes from the keyboard, after the choice was closed again.
      if (!opened.current || event.detail === 0) return;
      opened.current = false;
      event.preventDefault();
      event.stopPropagation();
    },
  };
}
