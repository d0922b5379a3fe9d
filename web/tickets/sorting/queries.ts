/** What "Sorting and sharing" asks of the server. */
import { queryOptions, useQuery } from '@tanstack/react-query';
import type { MailboxAssignment } from '#shared/records/mailboxes.ts';
import type { Category, SharedOut, WaitingUnassigned } from '#shared/records/tickets.ts';
import type { NewCategory } from '#shared/rules/categories.ts';
import type { NewSortingRule, SortingRuleChange } from '#shared/rules/sorting-rules.ts';
import type { StarterSet } from '#shared/vocabulary/sorting-rules.ts';
import { apiRequest, LONG_PATIENCE_MS, queryString } from '#web/foundation/api.ts';
import { mailboxesQuery } from '#web/foundation/queries.ts';
import { appQueryCache, noteShown } from '#web/foundation/query-cache.ts';

/** Who takes the new tickets of one mailbox. */
export async function saveAssignment(mailboxId: string, { mode, people, person }: MailboxAssignment) {
  // The request has its own names for these: people goes out as membershipIds and person as
  // membershipId.
  const change = { mode, membershipIds: people, membershipId: person };
  const assignment = await apiRequest<MailboxAssignment>('PUT', `/mailboxes/${mailboxId}/assignment`, change);
  // Puts the server's answer, not what was sent, into the cached list, so the page shows what was
  // really stored. The other mailboxes keep their objects, and a list that was never loaded stays
  // unloaded.
  appQueryCache.setQueryData(mailboxesQuery.queryKey, (mailboxes) =>
    mailboxes?.map((mailbox) => (mailbox.id === mailboxId ? { ...mailbox, assignment } : mailbox)),
  );
  noteShown(mailboxesQuery.queryKey, assignment);
}

/**
 * The cut-off is part of the key, so each has its own cached count and changing it asks anew.
 */
const waitingQuery = (since: string | null) =>
  queryOptions({
    queryKey: ['varno', 'share-unassigned', since],
    meta: { staleOn: { ticket: true } },
    queryFn: () =>
      apiRequest<WaitingUnassigned>('GET', `/tickets/share-unassigned${queryString({ since: since ?? '' })}`),
  });
/** How many tickets wait with nobody, of those that arrived since then. */
export const useWaitingUnassigned = (since: string | null) => useQuery(waitingQuery(since));

/**
 * Sends a missing cut-off as null in the body, where the count above sends an empty text. It is
 * the one request here with a patience of its own.
 */
export const shareUnassigned = (since: string | null) =>
  apiRequest<SharedOut>('POST', '/tickets/share-unassigned', { since }, { patience: LONG_PATIENCE_MS });

export const addRule = (rule: NewSortingRule) => apiRequest('POST', '/rules', rule);
export const changeRule = (id: string, change: SortingRuleChange) =>
  apiRequest('PATCH', `/rules/${id}`, change);
export const deleteRule = (id: string) => apiRequest('DELETE', `/rules/${id}`);
/**
 * Answers with how many categories and rules came of it.
 */
export const addStarterSet = (kind: StarterSet) =>
  apiRequest<{ categories: number; rules: number }>('POST', '/rules/starter', { kind });

/**
 * Takes the category as its single argument, so the form can hand it to sendOnce as it is.
 */
export const addCategory = (category: NewCategory) => apiRequest<Category>('POST', '/categories', category);
export const deleteCategory = (id: string) => apiRequest('DELETE', `/categories/${id}`);
