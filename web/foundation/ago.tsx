/** How long ago something was, in words that stay true however long they are on the screen. */

import { type PointerEvent, useSyncExternalStore } from 'react';
import { MINUTE_MS } from '#shared/vocabulary/durations.ts';
import { agoText, agoWithTime, formatDateTime } from './format.ts';

const clocks = new Set<() => void>();
let timer: ReturnType<typeof setInterval> | undefined;

/** A long list has a hundred of them, and they go by one timer. */
function everyHalfMinute(tell: () => void): () => void {
  clocks.add(tell);
  timer ??= setInterval(() => {
    for (const tellOne of clocks) tellOne();
  }, MINUTE_MS / 2);
  return () => {
    clocks.delete(tell);
    if (clocks.size > 0) return;
    clearInterval(timer);
    timer = undefined;
  };
}
const minute = () => Math.floor(Date.now() / MINUTE_MS);

/** The minute that it is, in milliseconds. */
export const useMinuteClock = (): number => useSyncExternalStore(everyHalfMinute, minute) * MINUTE_MS;

/** For texts around it; otherwise take `Ago`. */
export function useAgoText(time: string, toText = agoText): string {
  useMinuteClock();
  return toText(time);
}

export function Ago({ time, withClock = false }: { time: string; withClock?: boolean }) {
  const words = useAgoText(time, withClock ? agoWithTime : agoText);
  return <time {...wholeDate(time)}>{words}</time>;
}

/**
 * For a `time` that shows a part of its date: the whole one comes with the pointer. Slow computers write their first date
 * for 100 ms, and a conversation has many.
 */
export const wholeDate = (time: string) => ({
  dateTime: time,
  onPointerEnter: ({ currentTarget }: PointerEvent<HTMLTimeElement>) => {
    currentTarget.title = formatDateTime(time);
  },
});
