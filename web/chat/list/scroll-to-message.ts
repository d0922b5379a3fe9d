export const messageElementId = (id: string): string => `msg-${id}`;

/** Brings a message that is on the page into view and marks it. Answers whether it was there. */
export function scrollToMessage(id: string, behavior: ScrollBehavior = 'smooth'): boolean {
  const row = document.getElementById(messageElementId(id));
  if (!row) return false;
  row.scrollIntoView({ block: 'center', behavior });
  flash(row);
  return true;
}

/** The same in all looks: a ground that fades. */
function flash(row: HTMLElement): void {
  const ground = 'var(--fill-selected)';
  row.animate({ background: [ground, ground, 'transparent'] }, { duration: 2400, id: 'flash' });
}
