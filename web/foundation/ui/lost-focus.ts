type Held = { element: HTMLElement; places: readonly HTMLElement[]; isOff: boolean };

let held: Held | null = null;
let given: Element | null = null;

/**
 * What has the focus may go, by its own press or by what a colleague does, and whoever works by keyboard would begin at the top of
 * the page again. Here what is nearest takes the focus. It acts last: a screen that wants another place takes the focus as it
 * changes, or later while `isFocusLost`.
 */
export function catchLostFocus(): void {
  document.addEventListener('focusin', ({ target }) => {
    if (target !== given) given = null;
    held =
      target instanceof HTMLElement ? { element: target, places: placesAround(target), isOff: false } : null;
  });
  // Whoever writes there has gone on, and nothing that comes later takes the box from them.
  document.addEventListener('input', () => {
    given = null;
  });
  let isAwaited = false;
  const look = () => {
    if (isAwaited || !held || document.activeElement !== document.body) return;
    isAwaited = true;
    setTimeout(() => {
      isAwaited = false;
      if (held && document.activeElement === document.body) passOn(held);
    });
  };
  // Some browsers tell of it when the element itself goes, others do not.
  document.addEventListener('focusout', ({ relatedTarget }) => relatedTarget ?? look());
  const changes = { childList: true, subtree: true, attributes: true, attributeFilter: ['disabled'] };
  new MutationObserver(look).observe(document, changes);
}

function passOn(lost: Held): void {
  const { element, places, isOff } = lost;
  if (!element.isConnected || isHidden(element)) goOnAt(places);
  // As long as something is saved, for example. Then it goes on there.
  else if (element.matches(':disabled')) lost.isOff = true;
  else if (isOff) takesFocus(element);
  // Somebody pressed beside it.
  else held = null;
}

const isHidden = (element: Element) => 'checkVisibility' in element && !element.checkVisibility();

/** At the first of the places that can have the focus, or else at the page's heading. */
export function goOnAt(places: readonly HTMLElement[]): void {
  const headings = document.querySelectorAll<HTMLElement>('h1[tabindex]');
  [...places, ...headings].some(takesFocus);
}

function takesFocus(place: HTMLElement): boolean {
  const next = place instanceof HTMLFormElement ? textBoxOf(place) : place;
  given = next;
  next?.focus({ preventScroll: true });
  return document.activeElement !== document.body;
}

/** Where one taps, the focus would bring the keyboard up. */
const textBoxOf = (form: HTMLFormElement) =>
  matchMedia('(pointer: coarse)').matches ? null : form.querySelector('textarea');

/** Nothing has the focus, or only what was nearest to what had it. */
export const isFocusLost = (): boolean =>
  document.activeElement === document.body || document.activeElement === given;

/** The `ref` of what comes in the place of what had the focus. The form that it stands in comes into view whole. */
export function takeLostFocus(element: HTMLElement | null): void {
  if (!element || !isFocusLost()) return;
  element.focus({ preventScroll: true });
  element.closest('form')?.scrollIntoView?.({ block: 'nearest' });
}

const FOCUSABLE = '[tabindex], dialog, [data-drop-area] form';

/** The parts of a page, and the lists of the sidebar. */
const PARTS = ':is(section, nav)[tabindex]';

/**
 * Where somebody goes on once the element has gone, the nearest first: what it stands in, where that can have the focus or has the
 * text box for a message, and the parts of the page before its own.
 */
export function placesAround(element: Element | null): HTMLElement[] {
  const places: HTMLElement[] = [];
  let around = element;
  for (; around && !around.matches('main, body'); around = around.parentElement) {
    if (around !== element && around instanceof HTMLElement && around.matches(FOCUSABLE)) places.push(around);
    if (!around.matches(PARTS)) continue;
    for (let before = around.previousElementSibling; before; before = before.previousElementSibling) {
      if (before instanceof HTMLElement && before.matches(PARTS)) places.push(before);
    }
  }
  return places;
}
