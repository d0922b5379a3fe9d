import { useCallback, useLayoutEffect, useRef } from 'react';

/** One function for good, whatever its screen hands over: rows are drawn anew only when something of theirs changes. */
export function useSteady<Given extends unknown[]>(callback: ((...given: Given) => void) | undefined) {
  const newest = useRef(callback);
  useLayoutEffect(() => {
    newest.current = callback;
  });
  const steady = useCallback((...given: Given) => newest.current?.(...given), []);
  return callback && steady;
}
