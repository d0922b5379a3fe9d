/**
 * Safari does not hold on to what one reads when something grows below it. There, `note` remembers which row stands at the
 * top, and `hold` brings it back to its place. Other browsers do it by themselves, and better.
 */
export function placeHolder(scroller: HTMLElement) {
  if (CSS.supports('overflow-anchor', 'auto')) return null;
  let held: { row: Element; top: number } | undefined;
  const topOf = (element: Element) => element.getBoundingClientRect().top;
  const note = () => {
    const { left, top, width } = scroller.getBoundingClientRect();
    const row = document.elementFromPoint(left + width / 2, top + 1)?.closest('li');
    held = row ? { row, top: topOf(row) } : undefined;
  };
  return {
    note,
    hold: () => {
      if (held?.row.isConnected) scroller.scrollBy({ top: topOf(held.row) - held.top });
      note();
    },
  };
}
