import { useEffect, useState } from 'react';
import type { TicketHold } from '#shared/records/messages.ts';
import { useRefreshAll } from '#web/foundation/queries.ts';
import { holdSecondsLeft } from '../hold-time.ts';

/** By then the mail server has it. */
const UNTIL_SENT_MS = 6000;

/** Counts down to when the reply goes; once it should have gone, everything is read again. Null for scheduled ones. */
export function useSecondsLeft(hold: TicketHold): number | null {
  const { scheduled } = hold;
  const [now, setNow] = useState(Date.now);
  const refreshAll = useRefreshAll();
  const left = holdSecondsLeft(hold, now);
  const isTicking = !scheduled && left > 0;
  const isDue = !scheduled && left === 0;
  useEffect(() => {
    if (!isTicking) return undefined;
    const timer = setInterval(() => setNow(Date.now()), 1000);
    return () => clearInterval(timer);
  }, [isTicking]);
  useEffect(() => {
    if (!isDue) return undefined;
    const timer = setTimeout(refreshAll, UNTIL_SENT_MS);
    return () => clearTimeout(timer);
  }, [isDue, refreshAll]);
  return scheduled ? null : left;
}
