export const messageElementId = (id: string): string => `msg-${id}`;
/** A thread shows its first message again, beside the conversation that it stands in. */
export const THREAD_ROOT_ELEMENT = 'thread-root';

/** Brings a message that is on the page into view and marks it. Answers whether it was there. */
export const scrollToMessage = (id: string, behavior?: ScrollBehavior): boolean =>
  scrollToRow(messageElementId(id), behavior);

export function scrollToRow(elementId: string, behavior: ScrollBehavior = 'smooth'): boolean {
  const row = document.getElementById(elementId);
  if (!row) return false;
  // On a long way the heights of messages out of sight are guesses, and the page would stop beside the goal.
  const isFar = Math.abs(row.getBoundingClientRect().top) > 2 * innerHeight;
  row.scrollIntoView({ block: 'center', behavior: isFar || isStill(row) ? 'instant' : behavior });
  if (isFar) settle(row);
  flash(row);
  return true;
}

/** Messages that come into sight take their own height only then, and push the row away. */
function settle(row: HTMLElement, frames = 3): void {
  requestAnimationFrame(() => {
    row.scrollIntoView({ block: 'center', behavior: 'instant' });
    if (frames > 1) settle(row, frames - 1);
  });
}

/** For people who want nothing to move, moves take no time. */
const isStill = (element: Element) => parseFloat(getComputedStyle(element).getPropertyValue('--move')) === 0;

/** The same in all looks: a ground that fades. */
function flash(row: HTMLElement): void {
  const ground = 'var(--fill-selected)';
  row.animate({ background: [ground, ground, 'transparent'] }, { duration: 2400, id: 'flash' });
}
