import type { MailboxHousekeeping } from '#shared/records/mailboxes.ts';
import type { TicketBulkResult } from '#shared/records/tickets.ts';
import type { TicketBulkRequest } from '#shared/rules/tickets.ts';
import { apiRequest } from '#web/foundation/api.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';

/** One after the other: each may build on the one before. What was done before a failure stays done. */
export async function postTicketBulk(bodies: readonly TicketBulkRequest[]): Promise<TicketBulkResult> {
  const sum: TicketBulkResult = { changed: 0, skipped: [] };
  for (const body of bodies) {
    // oxlint-disable-next-line no-await-in-loop
    const { changed, skipped } = await apiRequest<TicketBulkResult>('POST', '/tickets/bulk', body);
    sum.changed += changed;
    sum.skipped.push(...skipped);
  }
  return sum;
}

/** After a change that failed: some of it may be done. */
export const refreshTickets = (): void =>
  void appQueryCache.invalidateQueries({ queryKey: ['varno', 'tickets'] });

export const saveServerDelete = (
  mailboxId: string,
  housekeeping: Pick<MailboxHousekeeping, 'serverDelete' | 'serverDeleteDays'>,
) => apiRequest('PATCH', `/mailboxes/${mailboxId}`, { housekeeping });
