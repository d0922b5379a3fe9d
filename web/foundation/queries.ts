import { queryOptions, useQuery } from '@tanstack/react-query';
import type { ChatSidebar } from '#shared/records/chat.ts';
import type { CompanyElsewhere } from '#shared/records/companies-elsewhere.ts';
import type { OrganizationUnread } from '#shared/records/me.ts';
import type { VavadoSettings } from '#shared/records/settings.ts';
import type { TicketCounts } from '#shared/records/tickets.ts';
import { apiRequest } from './api.ts';
import { type HomeOwner, readHomeCache, writeHomeCache } from './home-cache.ts';
import { isMemberSession } from './me.tsx';

/** Until the server answers, what the device kept stands in its place. */
export const chatSidebarQuery = (owner: HomeOwner) =>
  queryOptions({
    queryKey: ['varno', 'chat', 'sidebar'],
    queryFn: async () => {
      const side = await apiRequest<ChatSidebar>('GET', '/chat/sidebar');
      writeHomeCache(owner, side);
      return side;
    },
    initialData: () => readHomeCache(owner),
    initialDataUpdatedAt: 0,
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

export const useTicketCounts = () =>
  useQuery({
    queryKey: ['varno', 'counts'],
    queryFn: () => apiRequest<TicketCounts>('GET', '/tickets/counts'),
    refetchInterval: 30_000,
    enabled: isMemberSession(),
  });

export const useVavadoSettings = () =>
  useQuery({
    queryKey: ['varno', 'settings'],
    queryFn: () => apiRequest<VavadoSettings>('GET', '/varno-settings'),
    enabled: isMemberSession(),
  });

/** The unread messages of each of the person's organizations. */
export const useOrgUnread = () =>
  useQuery({
    queryKey: ['varno', 'chat', 'sidebar', 'orgs'],
    queryFn: () => apiRequest<{ data?: OrganizationUnread[] }>('GET', '/me/unread'),
    select: ({ data = [] }) => new Map(data.map(({ organizationId, unread }) => [organizationId, unread])),
    staleTime: 30_000,
    refetchInterval: 60_000,
  });
