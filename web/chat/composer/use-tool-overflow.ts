import { useLayoutEffect, useState } from 'react';

/** How many of the movable buttons find no room in their row. Those that stay leave a place for the one that opens the others. */
export function useToolOverflow(row: HTMLElement | null, fixed: number, movable: number): number {
  const [room, setRoom] = useState(Number.POSITIVE_INFINITY);
  useLayoutEffect(() => {
    if (!row) return undefined;
    const sizes = new ResizeObserver(([entry]) => {
      const button = row.querySelector('button');
      if (!entry || !button) return;
      const gap = Number.parseFloat(getComputedStyle(row).columnGap) || 0;
      // Half a pixel may be lost to rounding.
      setRoom(Math.floor((entry.contentRect.width + gap + 0.5) / (button.offsetWidth + gap)));
    });
    sizes.observe(row);
    return () => sizes.disconnect();
  }, [row]);
  return overflow(room, fixed, movable);
}

export function overflow(room: number, fixed: number, movable: number): number {
  const missing = fixed + movable - room;
  return missing > 0 ? Math.min(movable, missing + 1) : 0;
}
