import { type RefObject, useLayoutEffect, useState } from 'react';

/** How many of the movable buttons find no room in their row. Those that stay leave a place for the one that opens the others. */
export function useToolOverflow(row: RefObject<HTMLElement | null>, fixed: number, movable: number): number {
  const [moved, setMoved] = useState(0);
  useLayoutEffect(() => {
    const element = row.current;
    if (!element) return undefined;
    const sizes = new ResizeObserver(([entry]) => {
      const button = element.querySelector('button');
      if (!entry || !button) return;
      const gap = Number.parseFloat(getComputedStyle(element).columnGap) || 0;
      // Half a pixel may be lost to rounding.
      const room = Math.floor((entry.contentRect.width + gap + 0.5) / (button.offsetWidth + gap));
      setMoved(overflow(room, fixed, movable));
    });
    sizes.observe(element);
    return () => sizes.disconnect();
  }, [row, fixed, movable]);
  return moved;
}

export function overflow(room: number, fixed: number, movable: number): number {
  const missing = fixed + movable - room;
  return missing > 0 ? Math.min(movable, missing + 1) : 0;
}
