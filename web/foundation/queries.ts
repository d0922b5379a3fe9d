/**
 * What many screens read from the server. They share one copy and one rhythm: a screen takes the hook; the query itself
 * is for reading ahead and for changing what the cache holds.
 */
import { queryOptions, useQuery, useQueryClient } from '@tanstack/react-query';
import { useCallback } from 'react';
import type { ChatSidebar } from '#shared/records/chat.ts';
import type { CompanyElsewhere } from '#shared/records/companies-elsewhere.ts';
import type { CrmLink } from '#shared/records/crm.ts';
import type { Mailbox } from '#shared/records/mailboxes.ts';
import type { OrganizationUnread } from '#shared/records/me.ts';
import type { MyNickname, Person, PictureVersion, TeamNickname } from '#shared/records/people.ts';
import type { VavadoSettings } from '#shared/records/settings.ts';
import type { Category, InboxWhose, SavedReply, SortingRule, TicketCounts } from '#shared/records/tickets.ts';
import { apiRequest, readList } from './api.ts';
import { type HomeOwner, readHomeCache, writeHomeCache } from './home-cache.ts';
import { isMemberSession } from './me.tsx';

/** Until the server answers, what the device kept stands in its place. */
export const chatSidebarQuery = (owner: HomeOwner) =>
  queryOptions({
    queryKey: ['varno', 'chat', 'sidebar'],
    meta: {
      staleOn: { message: true, conversation: true, sidebar: true, notification: true },
      inBadge: true,
    },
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
  meta: { staleOn: {} },
  queryFn: () => readList<CompanyElsewhere>('/organizations/elsewhere'),
  staleTime: Number.POSITIVE_INFINITY,
  retry: false,
  refetchOnWindowFocus: false,
});

export const ticketCountsQuery = queryOptions({
  queryKey: ['varno', 'counts'],
  meta: { staleOn: { ticket: true } },
  queryFn: () => apiRequest<TicketCounts>('GET', '/tickets/counts'),
  refetchInterval: 30_000,
  enabled: isMemberSession,
});
export const useTicketCounts = () => useQuery(ticketCountsQuery);

export const mailboxesQuery = queryOptions({
  queryKey: ['varno', 'mailboxes'],
  meta: { staleOn: { settings: true, people: true } },
  queryFn: () => readList<Mailbox>('/mailboxes'),
  refetchInterval: ({ state }) => (state.data?.some(isReadingOlderMail) ? 15_000 : false),
});
export const useMailboxes = () => useQuery(mailboxesQuery);

const isReadingOlderMail = ({ older }: Mailbox) =>
  older !== null && (older.measuring || older.history.state === 'running');

export const categoriesQuery = queryOptions({
  queryKey: ['varno', 'categories'],
  meta: { staleOn: { settings: true } },
  queryFn: () => readList<Category>('/categories'),
});
export const useCategories = () => useQuery(categoriesQuery);

export const rulesQuery = queryOptions({
  queryKey: ['varno', 'rules'],
  meta: { staleOn: { settings: true } },
  queryFn: () => readList<SortingRule>('/rules'),
});
export const useRules = () => useQuery(rulesQuery);

export const inboxWhoseQuery = queryOptions({
  queryKey: ['varno', 'inbox-whose'],
  meta: { staleOn: {} },
  queryFn: () => apiRequest<InboxWhose>('GET', '/inbox-whose'),
  retry: false,
  enabled: isMemberSession,
});
export const useInboxWhose = () => useQuery(inboxWhoseQuery);

export const peopleQuery = queryOptions({
  queryKey: ['varno', 'people'],
  meta: { staleOn: { people: true } },
  queryFn: () => readList<Person>('/people'),
});
export const usePeople = () => useQuery(peopleQuery);

export const savedRepliesQuery = queryOptions({
  queryKey: ['varno', 'saved-replies'],
  meta: { staleOn: { settings: true } },
  queryFn: () => readList<SavedReply>('/saved-replies'),
});
export const useSavedReplies = () => useQuery(savedRepliesQuery);

export const vavadoSettingsQuery = queryOptions({
  queryKey: ['varno', 'settings'],
  meta: { staleOn: { settings: true, people: true } },
  queryFn: () => apiRequest<VavadoSettings>('GET', '/varno-settings'),
  enabled: isMemberSession,
});
export const useVavadoSettings = () => useQuery(vavadoSettingsQuery);

export const crmLinkQuery = queryOptions({
  queryKey: ['varno', 'crm-link'],
  meta: { staleOn: {} },
  queryFn: () => apiRequest<CrmLink>('GET', '/crm-link'),
});
export const useCrmLink = () => useQuery(crmLinkQuery);

/** The unread messages of each of the person's organizations, by its id. */
export const orgUnreadQuery = queryOptions({
  queryKey: ['varno', 'chat', 'sidebar', 'orgs'],
  meta: { staleOn: { message: true, conversation: true, sidebar: true, notification: true } },
  queryFn: () => apiRequest<{ data?: OrganizationUnread[] }>('GET', '/me/unread'),
  select: ({ data = [] }) => new Map(data.map(({ organizationId, unread }) => [organizationId, unread])),
  staleTime: 30_000,
  refetchInterval: 60_000,
});
export const useOrgUnread = () => useQuery(orgUnreadQuery);

/** The hooks of these three stand in people.tsx: they also ask who is signed in. */
export const picturesQuery = queryOptions({
  queryKey: ['varno', 'pictures'],
  meta: { staleOn: { pictures: true } },
  queryFn: () => readList<PictureVersion>('/pictures'),
  staleTime: 5 * 60_000,
});

export const myNicknameQuery = (membershipId: string | undefined) =>
  queryOptions({
    queryKey: ['varno', 'nickname', 'me', membershipId],
    meta: { staleOn: {} },
    queryFn: () => apiRequest<MyNickname>('GET', '/me/nickname'),
    staleTime: 60_000,
  });

export const teamNicknamesQuery = (organizationId: string | undefined) =>
  queryOptions({
    queryKey: ['varno', 'team', 'nicknames', organizationId],
    meta: { staleOn: {} },
    queryFn: () => readList<TeamNickname>('/team/nicknames'),
  });

/** For changes that touch much: whatever the page shows is read again, the rest when it is next shown. */
export function useRefreshAll(): () => void {
  const queries = useQueryClient();
  return useCallback(() => void queries.invalidateQueries({ queryKey: ['varno'] }), [queries]);
}
