import { useState } from 'react';

/**
 * What somebody sets up for a move, such as half a fleet: it is there again when they have looked into another conversation.
 * It is a secret of its player, so it never leaves the page.
 */
const begun = new Map<string, unknown>();

/** `stage` names the game and the move: for the next one, everything is as at the start. */
export function useBegun<Entry>(stage: string, start: Entry): [Entry, (entry: Entry) => void] {
  const [, drawAnew] = useState<unknown>();
  const entry = begun.has(stage) ? (begun.get(stage) as Entry) : start;
  return [
    entry,
    (next) => {
      begun.set(stage, next);
      drawAnew(next);
    },
  ];
}
