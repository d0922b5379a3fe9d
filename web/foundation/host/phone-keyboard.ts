declare global {
  interface WindowEventMap {
    'varno:keyboard': Event;
    /** It begins to come or to go. */
    'varno:keyboard-moving': Event;
    'varno:keyboard-settled': Event;
  }
}

/** How much of the page the phone's keyboard covers, in pixels. */
export let keyboardHeight = 0;

export function setKeyboardHeight(pixels: number): void {
  keyboardHeight = pixels;
  window.dispatchEvent(new Event('varno:keyboard'));
}

/** Marks what keeps its text boxes above the keyboard by itself. */
export const KEEPS_ABOVE_KEYBOARD = 'data-above-keyboard';
