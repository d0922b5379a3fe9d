/** What the inbox and the ticket's page ask of the server. */

import { type InfiniteData, infiniteQueryOptions, queryOptions, useQuery } from '@tanstack/react-query';
import type {
  InboxWhose,
  Ticket,
  TicketHead,
  TicketListItem,
  TicketListPage,
} from '#shared/records/tickets.ts';
import type { InboxWhoseChange, NewTicket, TicketChange, TicketListQuery } from '#shared/rules/tickets.ts';
import type { Attempt } from '#shared/vocabulary/attempts.ts';
import { HOUR_MS } from '#shared/vocabulary/durations.ts';
import type { TicketListView } from '#shared/vocabulary/tickets.ts';
import { apiRequest, LONG_PATIENCE_MS, queryString } from '#web/foundation/api.ts';
import { inboxWhoseQuery, ticketCountsQuery } from '#web/foundation/queries.ts';
import { appQueryCache, showAnswer } from '#web/foundation/query-cache.ts';

/** All that the list can be narrowed by; empty texts ask for everything. */
export type TicketListRequest = Record<Exclude<keyof TicketListQuery, 'limit' | 'cursor'>, string>;

const ticketListKey = (request: TicketListRequest) => ['varno', 'tickets', request] as const;

/** What the cache holds of a list. */
type ReadPages = InfiniteData<TicketListPage, string>;

/** The latest hundred, and as many more each time somebody goes on. */
export const ticketListQuery = (request: TicketListRequest) =>
  infiniteQueryOptions({
    queryKey: ticketListKey(request),
    meta: { staleOn: { ticket: true } },
    queryFn: ({ pageParam: cursor }) =>
      apiRequest<TicketListPage>('GET', `/tickets${queryString({ ...request, cursor })}`),
    initialPageParam: '',
    getNextPageParam: ({ next }) => next,
    select: ticketsOf,
    refetchInterval: 30_000,
    // Whoever comes back from a long ticket finds the list as they left it.
    gcTime: HOUR_MS,
  });

/** One with a new message while pages are read can stand on two of them. */
function ticketsOf({ pages }: ReadPages): TicketListItem[] {
  const [first, ...others] = pages;
  if (others.length === 0) return first?.data ?? [];
  return [...new Map(pages.flatMap(({ data }) => data).map((ticket) => [ticket.id, ticket])).values()];
}

/** Keeps whose tickets the person's inbox shows. */
export async function saveInboxWhose(choice: InboxWhoseChange): Promise<void> {
  const saved = await apiRequest<InboxWhose>('PUT', '/inbox-whose', choice);
  appQueryCache.setQueryData(inboxWhoseQuery.queryKey, saved);
  void appQueryCache.invalidateQueries(ticketCountsQuery);
}

export const ticketQuery = (id: string) =>
  queryOptions({
    queryKey: ['varno', 'ticket', id],
    meta: {
      staleOn: {
        ticket: ({ ticketId, more = [] }) => [ticketId, ...more].includes(id),
        visitor: ({ ticketId }) => ticketId === id,
      },
    },
    queryFn: async () => {
      const ticket = await apiRequest<Ticket>('GET', `/tickets/${id}`);
      takeOutOfLists(ticket);
      return ticket;
    },
    refetchInterval: 30_000,
  });
export const useTicket = (id: string) => useQuery(ticketQuery(id));

/** For rows that the pointer rests on or presses: the ticket is there by the time it opens. */
export function prefetchTicket(id: string): void {
  void appQueryCache.prefetchQuery(ticketQuery(id));
}

/** What lists that were read know of a ticket, for the moment until all of it is there. */
export function ticketInLists(id: string): TicketListItem | undefined {
  return appQueryCache
    .getQueriesData<ReadPages>({ queryKey: ['varno', 'tickets'] })
    .flatMap(([, list]) => list?.pages.flatMap(({ data }) => data) ?? [])
    .find((ticket) => ticket.id === id);
}

type Filter = Exclude<keyof TicketListRequest, 'view'>;

/** What of a ticket each filter goes by. Whether words still find it, only the server knows. */
const filedUnder = ({ assignee, category, mailbox, client }: TicketHead): Record<Filter, unknown> => ({
  assignee: assignee?.membershipId,
  assignees: assignee?.membershipId,
  category: category?.id,
  mailbox: mailbox?.id,
  clientId: client?.id,
  q: null,
  match: null,
});

/**
 * Lists that nobody looks at are read again when somebody comes back to them. A ticket that has left one by then would stand
 * there for another moment, and go from under their hand.
 */
function takeOutOfLists(ticket: Ticket): void {
  const isIn = (view: unknown) => {
    // Not those on their way out; and who only reads is not given the draft itself.
    if (view === 'drafts') return ticket.draftBy !== undefined && !ticket.deleted;
    return view === 'all' ? !ticket.deleted : view === viewOf(ticket);
  };
  const lists = appQueryCache.getQueryCache().findAll({ queryKey: ['varno', 'tickets'], type: 'inactive' });
  for (const list of lists) {
    const read = list.state.data as ReadPages | undefined;
    const row = read?.pages.flatMap(({ data }) => data).find(({ id }) => id === ticket.id);
    if (!read || !row) continue;
    const [, , { view, ...filters }] = list.queryKey as ReturnType<typeof ticketListKey>;
    const [before, after] = [filedUnder(row), filedUnder(ticket)];
    const hasMoved = (Object.keys(after) as Filter[]).some(
      (name) => filters[name] && before[name] !== after[name],
    );
    if (isIn(view) && !hasMoved) continue;
    const pages = read.pages.map((page) => ({
      ...page,
      data: page.data.filter(({ id }) => id !== ticket.id),
    }));
    list.setState({ data: { ...read, pages } });
  }
}

/** The inbox's view that a ticket stands in, as the server has it. */
function viewOf({ deleted, status, snoozedUntil, automatic }: Ticket): TicketListView {
  if (deleted) return 'deleted';
  if (status === 'spam' || status === 'done') return status;
  if (snoozedUntil) return 'snoozed';
  return automatic ? 'automatic' : status;
}

/** Every change of a ticket answers the whole ticket, which its page shows. */
export function applyTicket(ticket: Ticket): Promise<void> {
  takeOutOfLists(ticket);
  return showAnswer(ticketQuery(ticket.id), ticket);
}

/** After a change that failed, since the ticket is not as it was thought to be. */
export const refreshTicket = (id: string): void => void appQueryCache.invalidateQueries(ticketQuery(id));

/** Without reading it again and again. */
export const useTicketOnce = (id: string) => useQuery({ ...ticketQuery(id), refetchInterval: false });

export const createTicket = (ticket: NewTicket) => apiRequest<{ ticket: Ticket }>('POST', '/tickets', ticket);
export const linkClient = (id: string, clientId: string) =>
  apiRequest<Ticket>('PUT', `/tickets/${id}/client`, { clientId });
export function changeTicket(id: string, change: TicketChange): Promise<Ticket> {
  // Nobody puts away what their page does not show yet.
  const newestMessageId = appQueryCache.getQueryData(ticketQuery(id).queryKey)?.newestMessageId;
  return apiRequest('PATCH', `/tickets/${id}`, { ...change, newestMessageId });
}
export const deleteTicket = (id: string) => apiRequest<Ticket>('DELETE', `/tickets/${id}`);
export const restoreTicket = (id: string) => apiRequest<Ticket>('POST', `/tickets/${id}/restore`);

/** These wait for the mail server, which may be slow. */
const atMailServer = { patience: LONG_PATIENCE_MS };

/** Null brings it back now. */
export const snoozeTicket = (id: string, until: string | null) =>
  apiRequest<Ticket>('PUT', `/tickets/${id}/snooze`, { until });
export const addReminder = (id: string, at: string) =>
  apiRequest<Ticket>('POST', `/tickets/${id}/reminders`, { at });
export const removeReminder = (id: string, reminderId: string) =>
  apiRequest<Ticket>('DELETE', `/tickets/${id}/reminders/${reminderId}`);
export const removeGuest = (id: string, membershipId: string) =>
  apiRequest('DELETE', `/tickets/${id}/guests/${membershipId}`);
/** Puts the ticket's card into a conversation. */
export const shareTicket = (conversationId: string, shared: { ticketId: string; text: string } & Attempt) =>
  apiRequest('POST', `/chat/conversations/${conversationId}/messages`, shared);

const messagePath = (ticketId: string, messageId: string) => `/tickets/${ticketId}/messages/${messageId}`;

export const resendMessage = (ticketId: string, messageId: string) =>
  apiRequest<Ticket>('POST', `${messagePath(ticketId, messageId)}/resend`, undefined, atMailServer);
/** `text`: a follow-up for the customer. */
export const recallMessage = (ticketId: string, messageId: string, text: string | null) =>
  apiRequest<Ticket>('POST', `${messagePath(ticketId, messageId)}/recall`, { text });
export const addReaction = (ticketId: string, messageId: string, emoji: string) =>
  apiRequest<Ticket>('POST', `${messagePath(ticketId, messageId)}/reactions`, { emoji });
export const removeReaction = (ticketId: string, messageId: string, emoji: string) =>
  apiRequest<Ticket>('DELETE', `${messagePath(ticketId, messageId)}/reactions/${encodeURIComponent(emoji)}`);

export const undoHold = (id: string, holdId: string) =>
  apiRequest<Ticket>('POST', `/tickets/${id}/holds/${holdId}/undo`);
export const sendHold = (id: string, holdId: string) =>
  apiRequest<Ticket>('POST', `/tickets/${id}/holds/${holdId}/send`, undefined, atMailServer);
export const moveHold = (id: string, holdId: string, sendAt: string) =>
  apiRequest<Ticket>('PATCH', `/tickets/${id}/holds/${holdId}`, { sendAt });
