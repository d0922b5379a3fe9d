import { replaceEqualDeep } from '@tanstack/react-query';
import { useState } from 'react';

/**
 * What the board showed before its last change. Pieces move by the difference, so nothing does on opening. `changes` counts
 * them: as part of a piece's key it lets its motion begin anew.
 */
export function useBefore<Board>(board: Board): { before: Board | undefined; changes: number } {
  const [shown, setShown] = useState<{ now: Board; before: Board | undefined; changes: number }>({
    now: board,
    before: undefined,
    changes: 0,
  });
  // The same board comes again with every reading.
  const now = replaceEqualDeep(shown.now, board);
  if (now !== shown.now) setShown({ now, before: shown.now, changes: shown.changes + 1 });
  return shown;
}
