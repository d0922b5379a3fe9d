declare global {
  interface WindowEventMap {
    'varno:jump': Event;
  }
}

/** Opens the dialog that leads anywhere by a few letters. */
export function openJumpPalette(): void {
  window.dispatchEvent(new Event('varno:jump'));
}
