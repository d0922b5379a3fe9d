import { useEffect, useState } from 'react';
import type { SibboMeeting } from '#shared/records/meetings.ts';
import { onThisClock } from '#web/foundation/server-clock.ts';
import { durationClock, recordedSeconds } from '../../times.ts';

/** How long the meeting was recorded so far, as it runs. */
export function useRecordedTime(meeting: SibboMeeting | null): string {
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), 1000);
    return () => clearInterval(timer);
  }, []);
  if (!meeting) return durationClock(0);
  // The meeting's times are the server's.
  return durationClock(recordedSeconds(meeting, now - onThisClock(0)));
}
