/** What people arrange for themselves in their sidebar. The server tells their other pages of it. */
import type { ChannelGroup } from '#shared/records/chat.ts';
import { apiRequest } from '#web/foundation/api.ts';

const pathOf = (groupId: string) => `/chat/groups/${groupId}`;

export const makeGroup = (name: string, conversationIds: readonly string[]) =>
  apiRequest<ChannelGroup>('POST', '/chat/groups', { name, conversationIds });
export const changeGroup = (id: string, changes: { name: string } | { move: 'up' | 'down' }) =>
  apiRequest<ChannelGroup>('PATCH', pathOf(id), changes);
export const fillGroup = (id: string, conversationIds: readonly string[]) =>
  apiRequest<ChannelGroup>('PUT', `${pathOf(id)}/channels`, { conversationIds });
export const deleteGroup = (id: string) => apiRequest('DELETE', pathOf(id));
