import { type RefObject, useEffect, useState } from 'react';

/** Whether the element is on the screen now. */
export function useInSight(ref: RefObject<Element | null>): boolean {
  const [isInSight, setInSight] = useState(false);
  useEffect(() => {
    if (!ref.current) return undefined;
    const watcher = new IntersectionObserver((entries) =>
      setInSight(entries.at(-1)?.isIntersecting ?? false),
    );
    watcher.observe(ref.current);
    return () => watcher.disconnect();
  }, [ref]);
  return isInSight;
}
