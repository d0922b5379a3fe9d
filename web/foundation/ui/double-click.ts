let pressed: Element | null | undefined;

/**
 * Many people press everything twice. The second press of a double click is for what the first one has pressed, and not for what has
 * come under the hand since: in a list, that is the next row's Delete.
 */
export function guardDoubleClicks(): void {
  const look = (event: MouseEvent) => {
    const control = event.target instanceof Element ? event.target.closest('a, button, summary') : null;
    if (event.detail < 2) pressed = control;
    else if (control !== pressed) {
      event.preventDefault();
      event.stopPropagation();
    }
  };
  addEventListener('click', look, true);
}
