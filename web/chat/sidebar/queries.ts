/** What people arrange for themselves in their sidebar. The server tells their other pages of it. */
import { queryOptions } from '@tanstack/react-query';
import type { ChannelGroup, SpeedDialPerson } from '#shared/records/chat.ts';
import type { Attempt } from '#shared/vocabulary/attempts.ts';
import { apiRequest, readList } from '#web/foundation/api.ts';
import { showAnswer } from '#web/foundation/query-cache.ts';

const pathOf = (groupId: string) => `/chat/groups/${groupId}`;

/**
 * The attempt travels in the body with the name and channels; the editor has sendOnce call this.
 */
export const makeGroup = (group: { name: string; conversationIds: readonly string[] } & Attempt) =>
  apiRequest<ChannelGroup>('POST', '/chat/groups', group);
/**
 * Either a new name or one step up or down; the path tells which group.
 */
export const changeGroup = (id: string, changes: { name: string } | { move: 'up' | 'down' }) =>
  apiRequest<ChannelGroup>('PATCH', pathOf(id), changes);
/**
 * Sends the whole list of channels, not a difference, so callers include those that are to stay.
 */
export const fillGroup = (id: string, conversationIds: readonly string[]) =>
  apiRequest<ChannelGroup>('PUT', `${pathOf(id)}/channels`, { conversationIds });
export const deleteGroup = (id: string) => apiRequest('DELETE', pathOf(id));

/**
 * Counts as fresh for a minute after loading, unless something marks it stale before.
 */
export const speedDialQuery = queryOptions({
  queryKey: ['varno', 'chat', 'speed-dial'],
  meta: { staleOn: { people: true, conversation: true } },
  queryFn: () => readList<SpeedDialPerson>('/chat/speed-dial'),
  staleTime: 60_000,
});

/** Those who are pinned stay there; the others are suggestions, which change. */
export async function pinPerson(membershipId: string, pinned: boolean): Promise<void> {
  // PUT pins and DELETE unpins on the same path; both answer with the list of people.
  const { data } = await apiRequest<{ data: SpeedDialPerson[] }>(
    pinned ? 'PUT' : 'DELETE',
    `/chat/speed-dial/${membershipId}`,
  );
  // The answer goes to showAnswer under the speed dial's query, and pinPerson finishes only after
  // that.
  await showAnswer(speedDialQuery, data);
}
