import { useState } from 'react';
import type { Conversation } from '#shared/records/chat.ts';

type Rows = { unread: readonly Conversation[]; direct: readonly Conversation[] };

/**
 * The rows that come and go by themselves keep their places while the pointer is over the list: pressing one must not put
 * another under it. `hold` and `letGo` are for the pointer.
 */
export function useHeldRows(rows: Rows) {
  const [held, setHeld] = useState<Rows | null>(null);
  const known = new Map([...rows.unread, ...rows.direct].map((one) => [one.id, one]));
  const asHeld = (before: readonly Conversation[], now: readonly Conversation[]) => {
    const isThere = new Set(before.map(({ id }) => id));
    // What somebody has read meanwhile is known as it was, without its count.
    const kept = before.map((one) => known.get(one.id) ?? { ...one, unread: 0 });
    return [...kept, ...now.filter(({ id }) => !isThere.has(id))];
  };
  return {
    unread: held ? asHeld(held.unread, []) : rows.unread,
    direct: held ? asHeld(held.direct, rows.direct) : rows.direct,
    hold: () => setHeld(rows),
    letGo: () => setHeld(null),
  };
}
