import { useMutation } from '@tanstack/react-query';
import { useState } from 'react';
import type { QimoTaskResult } from '#shared/records/qimo.ts';
import { isAskingConsent, needsQimoConsent } from '#web/foundation/qimo-consent.ts';
import { askOnce, attemptsByName } from '#web/foundation/send-once.ts';
import { useStore } from '#web/foundation/store.ts';
import { askAboutTicket, type TicketTask } from './queries.ts';

/** Has Halvo Qimo do something for a ticket. Whoever never got the answer gets the same one with their next press. */
export function useTicketHelp(ticketId: string, onDone: (result: QimoTaskResult) => void) {
  const [attemptsAt] = useState(attemptsByName);
  const isAsking = useStore(isAskingConsent);
  const helping = useMutation({
    mutationFn: (task: TicketTask) =>
      askOnce(attemptsAt(JSON.stringify(task)), task, (asked) => askAboutTicket(ticketId, asked)),
    onSuccess: onDone,
  });
  // It goes on once the person has allowed it.
  const error = isAsking && needsQimoConsent(helping.error) ? null : helping.error;
  return { ...helping, error };
}
