import { queryOptions, useQuery } from '@tanstack/react-query';
import type { NewEmailResult, ScheduledEmail } from '#shared/records/emails.ts';
import { apiRequest, readList } from '#web/foundation/api.ts';
import { useCan } from '#web/foundation/me.tsx';
import { appQueryCache } from '#web/foundation/query-cache.ts';

const scheduledEmailsQuery = queryOptions({
  queryKey: ['varno', 'emails', 'scheduled'],
  meta: { staleOn: { scheduled_email: true } },
  queryFn: () => readList<ScheduledEmail>('/emails/scheduled'),
});
/** The person's own, replies too. Nothing for those who send none. */
export const useScheduledEmails = () =>
  useQuery({ ...scheduledEmailsQuery, enabled: useCan()('ticket.work') });

/** After a change that failed: the e-mail may have gone meanwhile. */
export const refreshScheduled = (): void => void appQueryCache.invalidateQueries(scheduledEmailsQuery);

export const moveNewEmail = (id: string, sendAt: string) =>
  apiRequest('PATCH', `/emails/holds/${id}`, { sendAt });
export const sendNewEmailNow = (id: string) => apiRequest<NewEmailResult>('POST', `/emails/holds/${id}/send`);
export const cancelNewEmail = (id: string) => apiRequest('POST', `/emails/holds/${id}/cancel`);
