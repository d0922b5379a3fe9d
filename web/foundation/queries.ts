import { queryOptions } from '@tanstack/react-query';
import type { ChatSidebar } from '#shared/records/chat.ts';
import { apiRequest } from './api.ts';

export const chatSidebarQuery = queryOptions({
  queryKey: ['varno', 'chat', 'sidebar'],
  queryFn: () => apiRequest<ChatSidebar>('GET', '/chat/sidebar'),
  refetchInterval: 30_000,
});
