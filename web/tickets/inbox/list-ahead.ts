/*
 * Starts loading the inbox from the address alone and builds the list request that the page uses
 * too. The address becomes a place and the place a request; the saved choice is fetched in between
 * only where the address leaves it open.
 */
import type { InboxWhose } from '#shared/records/tickets.ts';
import { inboxWhoseQuery, ticketCountsQuery } from '#web/foundation/queries.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { type TicketListRequest, ticketListQuery } from '../queries.ts';
import { type InboxPlace, needsSaved, placeOf } from './place.ts';
import { isTicketView } from './views.ts';

/** The list of the address in use is on its way while the page's own scripts still are. */
export async function prefetchInbox(): Promise<void> {
  if (!/^\/app\/inbox\/?$/.test(location.pathname)) return;
  const address = new URLSearchParams(location.search);
  const saved = needsSaved(address) ? await appQueryCache.ensureQueryData(inboxWhoseQuery) : undefined;
  const place = placeOf(address, saved);
  if (!isTicketView(place.view)) return;
  // The list and the counts load side by side, but only the list is waited for.
  const list = appQueryCache.prefetchInfiniteQuery(ticketListQuery(requestOf(place, saved)));
  // What they say stands above the tickets.
  void appQueryCache.prefetchQuery(ticketCountsQuery);
  await list;
}

export function requestOf(place: InboxPlace, saved: InboxWhose | undefined): TicketListRequest {
  const { view, whose, filters } = place;
  const { client, ...namedAlike } = filters;
  // People a and b with the unassigned ones become “a,b,none”. Without those, the false entry is
  // filtered out and “a,b” is left.
  const chosen = saved && [
    ...saved.people.map(({ membershipId }) => membershipId),
    saved.unassigned && 'none',
  ];
  return {
    view,
    assignee: whose === 'all' || whose === 'people' ? '' : whose,
    assignees: (whose === 'people' && chosen?.filter(Boolean).join(',')) || '',
    clientId: client,
    ...namedAlike,
  };
}
