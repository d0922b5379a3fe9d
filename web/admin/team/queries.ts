/*
 * Holds the team pages' requests to the server and the cached queries built on them. Reads are
 * query options, so that components asking for the same thing share one cache entry; writes are
 * plain functions to be used in mutations. Of the writes, changeRole alone edits the cached list
 * itself. Removal from other apps takes two steps: removeElsewhere returns request ids, and
 * readRemovals later asks how those requests stand.
 */
import { queryOptions, useQuery } from '@tanstack/react-query';
import type {
  AddedMember,
  ElsewhereApp,
  ElsewhereRemoval,
  FormerMember,
  HandoverResult,
  TeamInvitations,
  TeamInvited,
  TeamMember,
  TeamMembers,
  TemporaryPassword,
} from '#shared/records/team.ts';
import type { MemberRole } from '#shared/vocabulary/membership.ts';
import type { InvitableRole } from '#shared/vocabulary/organizations.ts';
import { apiRequest, queryString, readList } from '#web/foundation/api.ts';
import { compareNames } from '#web/foundation/name-order.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';

export const membersQuery = queryOptions({
  queryKey: ['varno', 'members'],
  meta: { staleOn: { people: true } },
  queryFn: readMembers,
});
export const useMembers = () => useQuery(membersQuery);

/** The server gives a hundred at a time. */
async function readMembers(): Promise<TeamMember[]> {
  const members: TeamMember[] = [];
  // Undefined means not started and null means no more pages, so starting with null would read
  // nothing. With 250 members in full pages this makes three requests, of 100, 100 and 50. If one
  // fails the whole read fails, and no partial list is returned.
  for (let after: string | null | undefined; after !== null; ) {
    const query: string = queryString({ limit: 100, after });
    const { data, next } = await apiRequest<TeamMembers>('GET', `/organization/members${query}`);
    members.push(...data);
    after = next;
  }
  // Sorted once all pages are in, as sorting page by page would not put the whole list in order.
  return members.toSorted((one, other) => compareNames(one.displayName, other.displayName));
}

/** Shows the new role at once, until the list is read again. */
export async function changeRole({ id, role }: { id: string; role: MemberRole }): Promise<void> {
  await apiRequest('PATCH', `/organization/members/${id}`, { role });
  // Runs after the server has agreed, so a refused change never reaches the cache. If the list was
  // not read yet, the updater returns undefined and the cache stays as it is.
  appQueryCache.setQueryData(membersQuery.queryKey, (members) =>
    members?.map((member) => (member.id === id ? { ...member, role } : member)),
  );
}

/**
 * Leaves the cached list alone; the person stays in it until it is read again.
 */
export const removeMember = (id: string) => apiRequest('DELETE', `/organization/members/${id}`);

export const makeTemporaryPassword = (id: string) =>
  apiRequest<TemporaryPassword>('POST', `/organization/members/${id}/temporary-password`);

type DirectMember = { displayName: string; email: string; role: InvitableRole; temporaryPassword: string };

export const addDirectly = (member: DirectMember) =>
  apiRequest<AddedMember>('POST', '/organization/members/direct', member);

/** For those who may invite. */
export const invitationsQuery = queryOptions({
  queryKey: ['varno', 'invitations'],
  meta: { staleOn: { people: true } },
  queryFn: () => apiRequest<TeamInvitations>('GET', '/organization/invitations'),
});

export const inviteMember = (invitation: { email: string; role: InvitableRole }) =>
  apiRequest<TeamInvited>('POST', '/team/seats/invite', invitation);

export const formerQuery = queryOptions({
  queryKey: ['varno', 'team', 'former'],
  meta: { staleOn: { people: true, ticket: true } },
  queryFn: () => readList<FormerMember>('/team/former'),
});

/**
 * Both ids are memberships: the one who left goes in the path, the successor in the body.
 */
export const handOverWork = ({ from, to }: { from: string; to: string }) =>
  apiRequest<HandoverResult>('POST', `/team/former/${from}/handover`, { toMembershipId: to });

/**
 * Begins with the key of the members list, so invalidating that list by its key also reaches these
 * entries.
 */
const elsewhereKey = ['varno', 'members', 'elsewhere'] as const;

/** The maker's other apps in which somebody is at work. Nothing is offered where that is not known. */
export const elsewhereQuery = (membershipId: string | undefined) =>
  queryOptions({
    queryKey: [...elsewhereKey, membershipId],
    meta: { staleOn: {} },
    // `enabled` keeps this from running without an id, which would otherwise put the word
    // 'undefined' in the path. A failure is final at once, as retries are off.
    queryFn: async () => {
      const path = `/organization/members/${membershipId}/elsewhere`;
      return (await apiRequest<{ apps: ElsewhereApp[] }>('GET', path)).apps;
    },
    enabled: membershipId !== undefined,
    staleTime: 0,
    retry: false,
  });

/**
 * Matches by the beginning of the key, so it covers the entries of all people, not just one.
 */
export const readElsewhereAgain = () => appQueryCache.invalidateQueries({ queryKey: elsewhereKey });

type Target = Pick<ElsewhereApp, 'product' | 'orgId'>;
export type RequestedRemoval = Pick<ElsewhereRemoval, 'id' | 'app'>;

/**
 * One call can name several apps. The answer says what was requested, not what was done.
 */
export async function removeElsewhere(
  membershipId: string,
  targets: readonly Target[],
): Promise<RequestedRemoval[]> {
  const path = `/organization/members/${membershipId}/remove-elsewhere`;
  return (await apiRequest<{ requested: RequestedRemoval[] }>('POST', path, { targets })).requested;
}

/**
 * A POST although it only reads, since the ids travel in the body.
 */
export async function readRemovals(ids: readonly string[]): Promise<ElsewhereRemoval[]> {
  const answer = await apiRequest<{ removals: ElsewhereRemoval[] }>('POST', '/organization/removals/status', {
    ids,
  });
  return answer.removals;
}
