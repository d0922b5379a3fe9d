/*
 * Holds the reads and writes for approvals. The reads are query options with a hook for each, and
 * their `staleOn` entries name the kinds of change that outdate them. The writes are plain
 * functions that leave the query cache alone; `decide` and `actAsRequester` return the changed
 * request for the caller to show.
 */
import { infiniteQueryOptions, queryOptions, useInfiniteQuery, useQuery } from '@tanstack/react-query';
import type {
  ApprovalDetails,
  ApprovalPage,
  ApprovalRequest,
  ApprovalType,
} from '#shared/records/approvals.ts';
import type { ApprovalDecision, ApprovalRequesterAction, NewApprovalType } from '#shared/rules/approvals.ts';
import { apiRequest, readList } from '#web/foundation/api.ts';

const approvalTypesQuery = queryOptions({
  queryKey: ['varno', 'approval-types'],
  meta: { staleOn: { settings: true, people: true } },
  // With the `staleTime` below, a component that mounts within 30 seconds of the last read uses
  // the cached list without a new request, unless it was invalidated.
  queryFn: () => readList<ApprovalType>('/approval-types'),
  staleTime: 30_000,
});
/** What people can ask for. */
export const useApprovalTypes = () => useQuery(approvalTypesQuery);

/** Own types have an id, the others are known by their kind. */
export const approvalTypeKey = ({ id, kind }: Pick<ApprovalType, 'id' | 'kind'>): string => id ?? kind;

/** `query`: what `approvalsQueryString` makes of the tab and the filters. */
const approvalsQuery = (query: string) =>
  infiniteQueryOptions({
    queryKey: ['varno', 'approvals', query],
    meta: { staleOn: { approvals: true } },
    // The first page has an empty `pageParam` and so no `before`. Later ones append it with `&`,
    // which needs `query` to bring its own `?`: `?tab=x` and a cursor `a/b` give
    // `/approvals?tab=x&before=a%2Fb`.
    queryFn: ({ pageParam }) =>
      apiRequest<ApprovalPage>(
        'GET',
        `/approvals${query}${pageParam ? `&before=${encodeURIComponent(pageParam)}` : ''}`,
      ),
    initialPageParam: '',
    // The cursor for the following page; null or undefined tells the query that there are no more.
    getNextPageParam: ({ next }) => next,
  });
export const useApprovals = (query: string) => useInfiniteQuery(approvalsQuery(query));

const approvalQuery = (messageId: string) =>
  queryOptions({
    queryKey: ['varno', 'approval', messageId],
    meta: { staleOn: { approvals: true } },
    queryFn: () => apiRequest<ApprovalDetails>('GET', `/approvals/${messageId}`),
  });
export const useApproval = (messageId: string) => useQuery(approvalQuery(messageId));

/** Each action with what only it needs. `Omit` alone would lose that. */
type Without<Action, Key extends PropertyKey> = Action extends object ? Omit<Action, Key> : never;
/**
 * Version and dates are missing here because `decide` takes them from the request, so a caller
 * cannot pair a decision with the wrong ones.
 */
export type Decision = Without<ApprovalDecision, 'version' | 'dates'>;

/** The answer goes for the request that the person sees. */
export async function decide(
  messageId: string,
  { version, dates }: Pick<ApprovalRequest, 'version' | 'dates'>,
  decision: Decision,
): Promise<ApprovalRequest> {
  // Version and dates are spread last and tell the server which state of the request the person
  // has answered.
  const { approval } = await apiRequest<{ approval: ApprovalRequest }>(
    'POST',
    `/chat/messages/${messageId}/approval/decide`,
    { ...decision, version, dates },
  );
  return approval;
}

/**
 * The requester's side: the action is sent as it is, and the answer is unwrapped as in `decide`.
 */
export async function actAsRequester(
  messageId: string,
  action: ApprovalRequesterAction,
): Promise<ApprovalRequest> {
  const { approval } = await apiRequest<{ approval: ApprovalRequest }>(
    'POST',
    `/chat/messages/${messageId}/approval/requester`,
    action,
  );
  return approval;
}

export const addType = (type: NewApprovalType) => apiRequest('POST', '/approval-types', type);
/**
 * `Partial` allows a change to send just the fields that differ.
 */
export const changeType = (id: string, type: Partial<NewApprovalType>) =>
  apiRequest('PATCH', `/approval-types/${id}`, type);
export const archiveType = (id: string) => apiRequest('DELETE', `/approval-types/${id}`);
