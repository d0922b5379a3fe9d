import { followKeyboard, keyboardInset } from '#web/foundation/host/keyboard-inset.ts';
import type { BoardStore } from '../store/board-store.ts';

/** Between the text and what covers the board below it, and below the board's head, in screen pixels. */
const BELOW = 12;
const ABOVE = 72;

/** Moves the board up when the keyboard would cover what is being written. Answers what ends it. */
export function keepAboveKeyboard(store: BoardStore, text: () => HTMLElement | null): () => void {
  let frame = 0;
  const move = () => {
    const inset = keyboardInset();
    const box = text()?.getBoundingClientRect();
    const board = document.querySelector('.board-stage')?.getBoundingClientRect();
    if (inset === 0 || !box || !board) return;
    const bar = document.querySelector('[data-keep-editing]')?.getBoundingClientRect();
    const lowest = Math.min(innerHeight - inset, bar?.top ?? Number.POSITIVE_INFINITY) - BELOW;
    const overlap = Math.min(box.bottom - lowest, box.top - board.top - ABOVE);
    const { x, y, z } = store.getState().viewport;
    if (overlap > 1) store.setViewport({ x, y: y + overlap / z, z });
  };
  const soon = () => {
    cancelAnimationFrame(frame);
    frame = requestAnimationFrame(move);
  };
  const forget = followKeyboard(soon);
  soon();
  return () => {
    cancelAnimationFrame(frame);
    forget();
  };
}
