import { type RefObject, useLayoutEffect, useRef } from 'react';
import { isLookedAt } from '#web/foundation/looking.ts';

/**
 * What comes while somebody looks at the newest message is nothing new to them: before it is painted, `onSeen` hears of it.
 * `hasLine`: the line that says "New messages" would stand above one; once there for a reason, it stays.
 */
export function useSeenLive(
  hasLine: boolean,
  hadNews: boolean,
  isAtEnd: RefObject<boolean>,
  onSeen: () => void,
): void {
  const keepsLine = useRef(hadNews || hasLine);
  useLayoutEffect(() => {
    if (!hasLine || keepsLine.current) return;
    if (isAtEnd.current && isLookedAt()) onSeen();
    else keepsLine.current = true;
  });
}
