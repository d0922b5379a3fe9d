import { type RefObject, useEffect, useRef } from 'react';
import { isLookedAt, whenLookedAt } from '#web/foundation/looking.ts';
import { markRead } from '../data/mark-read.ts';

/**
 * Marks the conversation as read up to `seq` once its end is on the screen of somebody who looks. Null: there is nothing
 * to mark. `readSeq` is the mark that it begins with.
 */
export function useReadMark(
  end: RefObject<HTMLElement | null>,
  conversationId: string,
  seq: number | null,
  readSeq: number,
): void {
  const marked = useRef(readSeq);
  useEffect(() => {
    if (!end.current || seq === null || seq <= marked.current) return undefined;
    let isOnScreen = false;
    const mark = () => {
      if (!isOnScreen || !isLookedAt() || seq <= marked.current) return;
      marked.current = seq;
      markRead(conversationId, seq);
    };
    const watcher = new IntersectionObserver(([entry]) => {
      isOnScreen = entry?.isIntersecting ?? false;
      mark();
    });
    watcher.observe(end.current);
    const stopLooking = whenLookedAt(mark);
    return () => {
      watcher.disconnect();
      stopLooking();
    };
  }, [end, conversationId, seq]);
}
