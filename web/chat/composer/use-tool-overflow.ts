import { type RefObject, useLayoutEffect, useState } from 'react';

/**
 * How many of the movable buttons find no room in their row. Those that stay leave a place for the one that opens the others.
 * `fixed`: how many never move, with those that show only at times.
 */
export function useToolOverflow(row: RefObject<HTMLElement | null>, fixed: number, movable: number): number {
  const [moved, setMoved] = useState(0);
  useLayoutEffect(() => {
    const element = row.current;
    if (!element) return undefined;
    const measure = () => setMoved(overflow(roomIn(element), fixed, movable));
    const sizes = new ResizeObserver(measure);
    sizes.observe(element);
    // One of them grows while somebody talks.
    for (const button of buttonsIn(element)) sizes.observe(button);
    return () => sizes.disconnect();
  }, [row, fixed, movable]);
  return moved;
}

const buttonsIn = (row: HTMLElement) => [...row.querySelectorAll<HTMLElement>(':scope > button')];

/** How many buttons of the usual width fit beside what some are wider. */
function roomIn(row: HTMLElement): number {
  const { columnGap, paddingLeft, paddingRight } = getComputedStyle(row);
  const widths = buttonsIn(row).map(({ offsetWidth }) => offsetWidth);
  const usual = Math.min(...widths);
  const wider = widths.reduce((sum, width) => sum + width - usual, 0);
  const gap = Number.parseFloat(columnGap) || 0;
  const inside = row.clientWidth - Number.parseFloat(paddingLeft) - Number.parseFloat(paddingRight);
  // Half a pixel may be lost to rounding.
  return Math.floor((inside - wider + gap + 0.5) / (usual + gap));
}

export function overflow(room: number, fixed: number, movable: number): number {
  const missing = fixed + movable - room;
  return missing > 0 ? Math.min(movable, missing + 1) : 0;
}
