declare global {
  interface WindowEventMap {
    'varno:keyboard': Event;
  }
}

/** How much of the page the phone's keyboard covers, in pixels. */
export let keyboardHeight = 0;

export function setKeyboardHeight(pixels: number): void {
  keyboardHeight = pixels;
  window.dispatchEvent(new Event('varno:keyboard'));
}
