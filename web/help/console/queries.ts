/**
 * What the console asks of a visit. It is read again every half minute, and when the organization shows something, ends the visit
 * or a fix is done.
 */
import { infiniteQueryOptions, queryOptions, useInfiniteQuery, useQuery } from '@tanstack/react-query';
import type {
  FixDone,
  FixPreview,
  RepVisit,
  VavadoMatch,
  VisitConversation,
  VisitDevice,
  VisitFile,
  VisitMailbox,
  VisitMessage,
  VisitOverview,
  VisitPage,
  VisitPerson,
  VisitTicket,
  VisitTicketThread,
} from '#shared/records/support-visits.ts';
import type { SupportFix, VisitTicketView } from '#shared/vocabulary/support-visits.ts';
import { queryString } from '#web/foundation/api.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { hearServerClock } from '#web/foundation/server-clock.ts';
import { supportRequest } from './staff/queries.ts';
import type { VisitScope } from './visit-scope.ts';

/**
 * The query library only carries this along and does nothing with it by itself. Each query of a
 * visit in this file has it, so they all go stale on the same signal.
 */
const meta = { staleOn: { support_visit: true } } as const;
/**
 * Goes for the parts of a visit, in milliseconds. The visit itself has its own, longer interval in
 * useRepVisit.
 */
const REFRESH_MS = 30_000;

export async function findOrganizations(email: string): Promise<VavadoMatch[]> {
  const { data } = await supportRequest<{ data: VavadoMatch[] }>('GET', `/vavados${queryString({ email })}`);
  return data;
}

/**
 * Passes the answer to hearServerClock before returning it. Neither the query cache nor the tab's
 * storage is filled here, so keeping the visit is up to the caller.
 */
export async function openVisit(organizationId: string, code: string): Promise<RepVisit> {
  const visit = await supportRequest<RepVisit>('POST', '/visits', { organizationId, code });
  hearServerClock(visit);
  return visit;
}

/**
 * For visit v1, the part '/tickets' and a view in more, this gives '/visits/v1/tickets' followed
 * by a query string with the organization and the view. Entries in more come last, so one named
 * organizationId would replace the scope's.
 */
export const visitPath = (
  { visitId, organizationId }: VisitScope,
  part = '',
  more: Readonly<Record<string, unknown>> = {},
): string => `/visits/${visitId}${part}${queryString({ organizationId, ...more })}`;

/**
 * Keys of one visit share the same beginning. The bare key belongs to the visit itself and, as a
 * prefix, also matches the rest, which is how refreshVisit reaches them all in one call.
 */
const visitQueryKey = ({ visitId, organizationId }: VisitScope, ...parts: readonly string[]) =>
  ['varno', 'support', 'rep', visitId, organizationId, ...parts] as const;

/** Reads all of it again, such as when its time is over. */
export const refreshVisit = (scope: VisitScope): void =>
  void appQueryCache.invalidateQueries({ queryKey: visitQueryKey(scope) });

/** Without waiting for tries that would only delay what the person can do about it. */
export const useRepVisit = (scope: VisitScope) =>
  useQuery(
    queryOptions({
      queryKey: visitQueryKey(scope),
      meta,
      // Every rereading passes on the server's clock again, not just the opening of the visit.
      queryFn: async () => {
        const visit = await supportRequest<RepVisit>('GET', visitPath(scope));
        hearServerClock(visit);
        return visit;
      },
      retry: false,
      refetchInterval: 60_000,
    }),
  );

/**
 * Ends the visit on the server only. What this tab has stored or cached about it is left as it is.
 */
export const endVisit = (scope: VisitScope) => supportRequest('POST', visitPath(scope, '/end'));

/**
 * First of two steps: the kind and the target are named here, and confirmFix then refers to the
 * preview by its id.
 */
export const previewFix = (scope: VisitScope, kind: SupportFix, targetId: string) =>
  supportRequest<FixPreview>('POST', visitPath(scope, '/fixes/preview'), { kind, targetId });

/**
 * Sends neither the kind nor the target again, so a preview must come first.
 */
export const confirmFix = ({ visitId }: VisitScope, previewId: string) =>
  supportRequest<FixDone>('POST', `/visits/${visitId}/fixes`, { previewId });

/**
 * The key has to name everything by which the path varies within a visit, or different answers
 * would share one cache entry. The devices query, for one, adds the membership id to both.
 */
const visitQuery = <Answer>(scope: VisitScope, path: string, ...key: readonly string[]) =>
  queryOptions({
    queryKey: visitQueryKey(scope, ...key),
    meta,
    queryFn: () => supportRequest<Answer>('GET', visitPath(scope, path)),
    retry: false,
    refetchInterval: REFRESH_MS,
  });

/** Each page begins with the mark at which the one before ended. */
const visitPages = <Item, Mark extends string | number>(
  scope: VisitScope,
  path: string,
  more: Readonly<Record<string, unknown>>,
  ...key: readonly string[]
) =>
  infiniteQueryOptions({
    queryKey: visitQueryKey(scope, ...key),
    meta,
    // The first page is asked for with null, and each later one with the mark from the page before
    // it. A refresh reads all loaded pages again in order, starting with the first.
    queryFn: ({ pageParam: before }) =>
      supportRequest<VisitPage<Item, Mark>>('GET', visitPath(scope, path, { ...more, before })),
    initialPageParam: null as Mark | null,
    // A null here means there is no further page. hasNextPage then turns false and ShowOlder draws
    // nothing.
    getNextPageParam: ({ next }) => next,
    retry: false,
    refetchInterval: REFRESH_MS,
  });

export const useVisitOverview = (scope: VisitScope) =>
  useQuery(visitQuery<VisitOverview>(scope, '/overview', 'overview'));

export const useVisitMailboxes = (scope: VisitScope) =>
  useQuery(visitQuery<{ data: VisitMailbox[] }>(scope, '/mailboxes', 'mailboxes'));

export const useVisitPeople = (scope: VisitScope) =>
  useQuery(visitQuery<{ data: VisitPerson[] }>(scope, '/people', 'people'));

export const useVisitDevices = (scope: VisitScope, membershipId: string) =>
  useQuery(
    visitQuery<{ data: VisitDevice[] }>(scope, `/people/${membershipId}/devices`, 'devices', membershipId),
  );

/**
 * A caller can pass false to put off asking until the list is needed.
 */
export const useVisitConversations = (scope: VisitScope, enabled = true) =>
  useInfiniteQuery({
    ...visitPages<VisitConversation, string>(scope, '/conversations', {}, 'conversations'),
    enabled,
  });
export type VisitConversations = ReturnType<typeof useVisitConversations>;

/** Null while none is chosen. */
export const useVisitThread = (scope: VisitScope, ticketId: string | null) =>
  useQuery({
    ...visitQuery<VisitTicketThread>(scope, `/tickets/${ticketId}`, 'ticket', ticketId ?? ''),
    enabled: ticketId !== null,
  });

/**
 * The view is part of both the request and the key, so each view has its own pages in the cache
 * and changing the view never mixes them.
 */
export const useVisitTickets = (scope: VisitScope, view: VisitTicketView) =>
  useInfiniteQuery(visitPages<VisitTicket, string>(scope, '/tickets', { view }, 'tickets', view));

export const useVisitFiles = (scope: VisitScope) =>
  useInfiniteQuery(visitPages<VisitFile, string>(scope, '/files', {}, 'files'));

/**
 * Marks are numbers here, while the other paged lists use strings. Unlike useVisitThread this has
 * no off state, so a conversation must be chosen before a component calls it.
 */
export const useVisitMessages = (scope: VisitScope, conversationId: string) =>
  useInfiniteQuery(
    visitPages<VisitMessage, number>(
      scope,
      `/conversations/${conversationId}/messages`,
      {},
      'messages',
      conversationId,
    ),
  );
