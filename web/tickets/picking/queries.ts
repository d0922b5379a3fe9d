import type { MailboxHousekeeping } from '#shared/records/mailboxes.ts';
import { apiRequest } from '#web/foundation/api.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';

/** After a change that failed: some of it may be done. */
export const refreshTickets = (): void =>
  void appQueryCache.invalidateQueries({ queryKey: ['varno', 'tickets'] });

export const saveServerDelete = (
  mailboxId: string,
  housekeeping: Pick<MailboxHousekeeping, 'serverDelete' | 'serverDeleteDays'>,
) => apiRequest('PATCH', `/mailboxes/${mailboxId}`, { housekeeping });
