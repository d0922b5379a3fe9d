/** Fingers press twice in one place when it is this near, in pixels. */
const NEAR = 12;

let pressed: { control: Element | null; x: number; y: number } | undefined;

/**
 * Many people press everything twice. The second press of a double click is for what the first one has pressed, and not for what has
 * come under the hand since: in a list, that is the next row's Delete. Quick fingers on two keys side by side press both.
 */
export function guardDoubleClicks(): void {
  const look = (event: MouseEvent) => {
    const { target, detail, clientX: x, clientY: y } = event;
    const control = target instanceof Element ? target.closest('a, button, summary') : null;
    const isSecond = detail > 1 && pressed && Math.hypot(x - pressed.x, y - pressed.y) < NEAR;
    if (!isSecond) pressed = { control, x, y };
    else if (control !== pressed?.control) {
      event.preventDefault();
      event.stopPropagation();
    }
  };
  addEventListener('click', look, true);
}
