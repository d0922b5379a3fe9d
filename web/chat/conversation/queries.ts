/** Requests of the conversation's screen that are about messages or their threads. */
import { queryOptions } from '@tanstack/react-query';
import type { Conversation } from '#shared/records/chat.ts';
import { apiRequest } from '#web/foundation/api.ts';

/** The team's conversation about a ticket. The first reader brings it into being. */
export const discussionQuery = (ticketId: string) =>
  queryOptions({
    queryKey: ['varno', 'chat', 'discussion', ticketId],
    queryFn: () => apiRequest<Conversation>('GET', `/tickets/${ticketId}/discussion`),
    staleTime: Number.POSITIVE_INFINITY,
  });

const pathOf = (messageId: string) => `/chat/messages/${messageId}`;

export const followThread = (rootId: string, following: boolean) =>
  apiRequest('PUT', `${pathOf(rootId)}/follow`, { following });

export const saveMessage = (id: string, saved: boolean) =>
  apiRequest(saved ? 'POST' : 'DELETE', `${pathOf(id)}/save`);
export const pinMessage = (id: string, pinned: boolean) =>
  apiRequest(pinned ? 'POST' : 'DELETE', `${pathOf(id)}/pin`);
export const deleteMessage = (id: string) => apiRequest('DELETE', pathOf(id));
