/*
 * Gives call views two clocks, one counting up from a start and one counting down to an end, both
 * as finished text.
 */
import { useEffect, useState } from 'react';
import { minutesText, useSecondsUntil } from '#web/foundation/countdown.tsx';

const two = (value: number) => String(value).padStart(2, '0');

/** The time since a start: 05:07, and from an hour on 1:00:05. */
function elapsedText(start: string | null | undefined, now: number): string {
  // A start ahead of this device's clock counts as zero. 3605 seconds give 1 hour, 60 % 60 = 0
  // minutes and 5 seconds: 1:00:05.
  const seconds = start ? Math.max(0, Math.floor((now - Date.parse(start)) / 1000)) : 0;
  const hours = Math.floor(seconds / 3600);
  const rest = `${two(Math.floor(seconds / 60) % 60)}:${two(seconds % 60)}`;
  return hours > 0 ? `${hours}:${rest}` : rest;
}

export function useElapsedTime(start: string | null | undefined): string {
  // Reads the clock anew on each tick, so a late or skipped tick causes no drift.
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), 1000);
    return () => clearInterval(timer);
  }, []);
  return elapsedText(start, now);
}

/** The time left until then: 1:05. */
export const useCountdown = (until: number): string => minutesText(useSecondsUntil(until));
