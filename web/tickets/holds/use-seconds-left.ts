import { useEffect } from 'react';
import type { TicketHold } from '#shared/records/messages.ts';
import { useSecondsUntil } from '#web/foundation/countdown.tsx';
import { momentHere } from '#web/foundation/server-clock.ts';
import { refreshTicket } from '../queries.ts';

/** By then the mail server has it. */
const UNTIL_SENT_MS = 6000;

/** Counts down to when the reply goes; once it should have gone, the ticket is read again. Null for scheduled ones. */
export function useSecondsLeft(hold: TicketHold, ticketId: string): number | null {
  const { scheduled } = hold;
  const left = useSecondsUntil(momentHere(hold.sendAt), !scheduled);
  const isDue = !scheduled && left === 0;
  useEffect(() => {
    if (!isDue) return undefined;
    const timer = setTimeout(refreshTicket, UNTIL_SENT_MS, ticketId);
    return () => clearTimeout(timer);
  }, [isDue, ticketId]);
  return scheduled ? null : left;
}
