import { useEffect, useRef, useState } from 'react';
import type { ChatSidebar, Conversation } from '#shared/records/chat.ts';

type Rows = { unread: readonly Conversation[]; direct: readonly Conversation[] };

/** A hand that has not moved for so long is not about to press anything. */
const STILL_MS = 1500;

/**
 * The rows that come and go by themselves keep their places while the pointer is over the list: pressing one must not put
 * another under it. What is new waits at the end until the hand is still. `hold` is for each move of the pointer, `letGo` for
 * when it leaves.
 */
export function useHeldRows(rows: Rows, { channels }: Pick<ChatSidebar, 'channels'>) {
  const [held, setHeld] = useState<Rows | null>(null);
  const [isStill, setIsStill] = useState(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);

  const known = new Map([...channels, ...rows.direct].map((one) => [one.id, one]));
  const asHeld = (before: readonly Conversation[], now: readonly Conversation[]) => {
    const isThere = new Set(before.map(({ id }) => id));
    return [...before.map((one) => known.get(one.id) ?? one), ...now.filter(({ id }) => !isThere.has(id))];
  };
  const shown = held
    ? {
        unread: asHeld(held.unread, isStill ? rows.unread : []),
        direct: asHeld(held.direct, rows.direct),
      }
    : rows;
  return {
    ...shown,
    hold: () => {
      clearTimeout(timer.current);
      timer.current = setTimeout(() => setIsStill(true), STILL_MS);
      if (held && !isStill) return;
      setHeld(shown);
      setIsStill(false);
    },
    letGo: () => {
      clearTimeout(timer.current);
      setHeld(null);
      setIsStill(false);
    },
  };
}
