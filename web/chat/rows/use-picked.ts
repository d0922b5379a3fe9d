import { type MouseEvent, useEffect, useState } from 'react';

const USED = 'a, button, input, textarea, video, audio, [popover], dialog';

/** A row that was clicked stays marked, with its buttons, until something else is. Touch screens have no other way. */
export function usePicked() {
  const [row, setRow] = useState<Element | null>(null);
  useEffect(() => {
    if (!row) return undefined;
    const leave = ({ target }: Event) => {
      if (!(target instanceof Node && row.contains(target))) setRow(null);
    };
    document.addEventListener('pointerdown', leave);
    return () => document.removeEventListener('pointerdown', leave);
  }, [row]);
  return {
    isPicked: row !== null,
    leave: () => setRow(null),
    onClick: ({ target, currentTarget }: MouseEvent) => {
      const isSelecting = getSelection()?.isCollapsed === false;
      if (isSelecting || (target instanceof Element && target.closest(USED))) return;
      setRow(row ? null : currentTarget);
    },
  };
}
