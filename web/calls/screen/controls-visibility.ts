/** Whether the controls of the call show. They go by themselves while something is presented, and come back at a touch. */
import { createStore, useStore } from '#web/foundation/store.ts';

export const controlsHideMs = 4000;

const visible = createStore(true);
/** `fades`: they go by themselves. `isPinned`: a sheet is open. */
let state = { isOn: false, fades: false, isPinned: false };
let timer: ReturnType<typeof setTimeout> | undefined;
let hiddenAt = 0;
/** The hand that has just hidden them still moves. */
const REST_MS = 700;

export const useControlsVisible = (): boolean => useStore(visible);

function restart(): void {
  clearTimeout(timer);
  const { isOn, fades, isPinned } = state;
  if (!isOn || !fades || isPinned) return;
  timer = setTimeout(() => {
    if (state.isOn && !state.isPinned) visible.set(false);
  }, controlsHideMs);
}

export function enableAutoHide(isOn: boolean, fades = true): void {
  if (isOn === state.isOn && (!isOn || fades === state.fades)) return;
  if (isOn !== state.isOn) visible.set(true);
  state = { ...state, isOn, fades };
  restart();
}

export function showControls(): void {
  visible.set(true);
  restart();
}

export function hideControls(): void {
  if (!state.isOn || state.isPinned) return;
  clearTimeout(timer);
  hiddenAt = Date.now();
  visible.set(false);
}

/** The mouse moves over what is presented. */
export function showAtMove(): void {
  if (state.fades && Date.now() - hiddenAt > REST_MS) showControls();
}

export const toggleControls = (): void => (visible.get() ? hideControls() : showControls());

export function pinControls(isPinned: boolean): void {
  state = { ...state, isPinned };
  showControls();
}
