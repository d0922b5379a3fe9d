import { useEffect, useState } from 'react';

let wasDrawn = false;
const LONGEST_WAIT_MS = 1000;

/** Whether the first screen stands. What nobody sees before is fetched after that, or it would only hold that up. */
export function useFirstDrawn(): boolean {
  const [isDrawn, setDrawn] = useState(wasDrawn);
  useEffect(() => {
    if (isDrawn) return undefined;
    const note = () => {
      wasDrawn = true;
      setDrawn(true);
    };
    // Some browsers do not tell when they have a moment.
    if (typeof requestIdleCallback === 'undefined') {
      const timer = setTimeout(note, LONGEST_WAIT_MS / 2);
      return () => clearTimeout(timer);
    }
    const idle = requestIdleCallback(note, { timeout: LONGEST_WAIT_MS });
    return () => cancelIdleCallback(idle);
  }, [isDrawn]);
  return isDrawn;
}
