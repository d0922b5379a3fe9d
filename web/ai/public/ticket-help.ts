import { useMutation } from '@tanstack/react-query';
import { useState } from 'react';
import type { QimoTaskResult } from '#shared/records/qimo.ts';
import { wasRefused } from '#web/foundation/api.ts';
import { newClientKey } from '#web/foundation/client-key.ts';
import { isAskingConsent, needsQimoConsent } from '#web/foundation/qimo-consent.ts';
import { useStore } from '#web/foundation/store.ts';
import { askAboutTicket, type TicketTask } from './queries.ts';

/** Has Halvo Qimo do something for a ticket. Whoever never got the answer gets the same one with their next press. */
export function useTicketHelp(ticketId: string, onDone: (result: QimoTaskResult) => void) {
  const [keys] = useState(() => new Map<string, string>());
  const isAsking = useStore(isAskingConsent);
  const helping = useMutation({
    mutationFn: async (task: TicketTask) => {
      const asked = JSON.stringify(task);
      const clientKey = keys.get(asked) ?? newClientKey();
      keys.set(asked, clientKey);
      try {
        const result = await askAboutTicket(ticketId, { ...task, clientKey });
        keys.delete(asked);
        return result;
      } catch (error) {
        if (wasRefused(error)) keys.delete(asked);
        throw error;
      }
    },
    onSuccess: onDone,
  });
  // It goes on once the person has allowed it.
  const error = isAsking && needsQimoConsent(helping.error) ? null : helping.error;
  return { ...helping, error };
}
