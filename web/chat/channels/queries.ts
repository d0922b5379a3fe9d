/** Conversations apart from their messages: lists of channels, who is in them, and what they are. */
import { queryOptions, useQuery } from '@tanstack/react-query';
import type { Conversation } from '#shared/records/chat.ts';
import type { ChannelAddressChange, MemberHistory, NotifyLevel } from '#shared/vocabulary/chat.ts';
import { apiRequest, readList } from '#web/foundation/api.ts';
import { byTitle } from '#web/foundation/name-order.ts';

/**
 * TanStack Query does not act on `meta` itself; `staleOn` works only through code that reads it.
 */
const archivedChannelsQuery = queryOptions({
  queryKey: ['varno', 'chat', 'archived'],
  meta: { staleOn: { conversation: true } },
  // The list goes through `byTitle` before it is cached, so every reader of this key gets the same
  // order without sorting again.
  queryFn: async () => byTitle(await readList<Conversation>('/chat/channels/archived')),
});
export const useArchivedChannels = () => useQuery(archivedChannelsQuery);

/**
 * Requests about one existing conversation start from this path. `makeChannel` and `openDirect`
 * have no id yet, so they post to fixed paths instead.
 */
const pathOf = (id: string) => `/chat/conversations/${id}`;

/**
 * Partial, because a change names just the fields that it touches: `{ archived: true }` sends
 * neither name nor description.
 */
export type ChannelChanges = Partial<
  Pick<Conversation, 'name' | 'description' | 'private' | 'archived' | 'announceJoins'>
>;

export const makeChannel = (channel: { name: string; description: string; private: boolean }) =>
  apiRequest<Conversation>('POST', '/chat/channels', channel);

/** Without anybody else it is the person's notes to self. */
export const openDirect = (membershipIds: readonly string[]) =>
  apiRequest<Conversation>('POST', '/chat/direct', { membershipIds });

export const changeChannel = (id: string, changes: ChannelChanges) =>
  apiRequest<Conversation>('PATCH', pathOf(id), changes);

/**
 * Joining and leaving name no member in the request, unlike `addMembers` and `removeMember`, which
 * act on the memberships passed in.
 */
export const joinChannel = (id: string) => apiRequest('POST', `${pathOf(id)}/join`);
export const leaveChannel = (id: string) => apiRequest('POST', `${pathOf(id)}/leave`);

/**
 * One request takes several people, and the one `history` value counts for all of them. Removal
 * goes one membership at a time.
 */
export const addMembers = (id: string, membershipIds: readonly string[], history: MemberHistory) =>
  apiRequest('POST', `${pathOf(id)}/members`, { membershipIds, history });
export const removeMember = (id: string, membershipId: string) =>
  apiRequest('DELETE', `${pathOf(id)}/members/${membershipId}`);

export const setNotifyLevel = (id: string, notify: NotifyLevel) =>
  apiRequest('PUT', `${pathOf(id)}/notify`, { notify });

/** For everyone in it; null leaves it to each person. */
export const setNotifyRule = (id: string, level: 'all' | 'mentions' | null, locked: boolean) =>
  apiRequest('PUT', `${pathOf(id)}/notify-rule`, { level, locked });

export const changeAddress = (id: string, address: ChannelAddressChange) =>
  apiRequest<Conversation>('PUT', `${pathOf(id)}/email`, { address });
