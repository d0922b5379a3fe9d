/**
 * Safari does not hold on to what one reads when something grows below it. There, `note` remembers which row stands at the
 * top, and `hold` brings it back to its place. Other browsers do it by themselves, and better.
 */
export function placeHolder(scroller: HTMLElement) {
  if (CSS.supports('overflow-anchor', 'auto')) return null;
  let held: { row: Element; top: number; scrollTop: number; height: number } | undefined;
  const note = () => {
    const { left, top, width } = scroller.getBoundingClientRect();
    const there = document.elementFromPoint(left + width / 2, top + 1);
    // Above the first row stands what belongs to it, and over the list may lie something else.
    const row = scroller.contains(there) ? (there?.closest('li') ?? scroller.querySelector('li')) : held?.row;
    const { scrollTop, scrollHeight: height } = scroller;
    held = row ? { row, top: topIn(scroller, row), scrollTop, height } : undefined;
  };
  return {
    note,
    /** After each scroll. Where the list has another height by now, it is about to be held, by the place from before. */
    noteScroll: () => {
      if (!held || held.height === scroller.scrollHeight) note();
    },
    hold: () => {
      if (held?.row.isConnected) {
        // A list that has become shorter scrolls by itself as far as it must, and nobody did.
        const first = scroller.clientHeight - scroller.scrollHeight;
        const scrolled = scroller.scrollTop - Math.max(held.scrollTop, first);
        scroller.scrollBy({ top: topIn(scroller, held.row) - held.top + scrolled });
      }
      note();
    },
  };
}

/** Seen from the scroller's end, on which the list rests: it moves when the text box below grows. */
const topIn = (scroller: Element, row: Element) =>
  row.getBoundingClientRect().top - scroller.getBoundingClientRect().bottom;
