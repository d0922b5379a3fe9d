import { keyboardHeight } from '#web/foundation/host/phone-keyboard.ts';
import type { BoardStore } from '../store/board-store.ts';

/** Between the text and the keyboard, and below the board's head, in screen pixels. */
const BELOW = 12;
const ABOVE = 72;

/** How much of the window the keyboard on the screen covers. */
function keyboardInset(): number {
  const view = visualViewport;
  const covered = view ? innerHeight - view.height - view.offsetTop : 0;
  return Math.max(0, covered, keyboardHeight);
}

/** Moves the board up when the keyboard would cover what is being written. Answers what ends it. */
export function keepAboveKeyboard(store: BoardStore, text: () => HTMLElement | null): () => void {
  let frame = 0;
  const move = () => {
    const inset = keyboardInset();
    const box = text()?.getBoundingClientRect();
    const board = document.querySelector('.board-stage')?.getBoundingClientRect();
    if (inset === 0 || !box || !board) return;
    const hidden = box.bottom - (innerHeight - inset - BELOW);
    const overlap = Math.min(hidden, box.top - board.top - ABOVE);
    const { x, y, z } = store.getState().viewport;
    if (overlap > 1) store.setViewport({ x, y: y + overlap / z, z });
  };
  const soon = () => {
    cancelAnimationFrame(frame);
    frame = requestAnimationFrame(move);
  };
  const listening = new AbortController();
  const { signal } = listening;
  visualViewport?.addEventListener('resize', soon, { signal });
  visualViewport?.addEventListener('scroll', soon, { signal });
  addEventListener('varno:keyboard', soon, { signal });
  soon();
  return () => {
    cancelAnimationFrame(frame);
    listening.abort();
  };
}
