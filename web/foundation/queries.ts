import { queryOptions } from '@tanstack/react-query';
import type { ChatSidebar } from '#shared/records/chat.ts';
import type { CompanyElsewhere } from '#shared/records/companies-elsewhere.ts';
import { apiRequest } from './api.ts';

export const chatSidebarQuery = queryOptions({
  queryKey: ['varno', 'chat', 'sidebar'],
  queryFn: () => apiRequest<ChatSidebar>('GET', '/chat/sidebar'),
  refetchInterval: 30_000,
});

/** The person's companies in the maker's other apps: asked once, and never missed when they do not come. */
export const companiesElsewhereQuery = queryOptions({
  queryKey: ['varno', 'companies-elsewhere'],
  queryFn: async () =>
    (await apiRequest<{ data: CompanyElsewhere[] }>('GET', '/organizations/elsewhere')).data,
  staleTime: Number.POSITIVE_INFINITY,
  retry: false,
  refetchOnWindowFocus: false,
});
