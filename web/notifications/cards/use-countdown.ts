import { useEffect, useEffectEvent, useState } from 'react';

const TICK_MS = 100;

/** Counts the time for which it was not paused, from 0 to 1. `then` runs once when all of it has passed. */
export function useCountdown(totalMs: number, isPaused: boolean, then: () => void): number {
  const [elapsed, setElapsed] = useState(0);
  const isOver = totalMs > 0 && elapsed >= totalMs && !isPaused;
  const end = useEffectEvent(then);
  const count = useEffectEvent((ms: number) => {
    if (!isPaused) setElapsed((before) => before + ms);
  });
  useEffect(() => {
    if (totalMs === 0) return undefined;
    let last = performance.now();
    const timer = setInterval(() => {
      const now = performance.now();
      count(now - last);
      last = now;
    }, TICK_MS);
    return () => clearInterval(timer);
  }, [totalMs]);
  useEffect(() => {
    if (isOver) end();
  }, [isOver]);
  return totalMs === 0 ? 0 : Math.min(1, elapsed / totalMs);
}
