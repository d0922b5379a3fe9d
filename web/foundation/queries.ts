/**
 * What many screens read from the server. They share one copy and one rhythm: a screen takes the hook; the query itself
 * is for reading ahead and for changing what the cache holds.
 */
import { queryOptions, type UseQueryResult, useQuery } from '@tanstack/react-query';
import type { ChatSidebar, Conversation, ReadMark } from '#shared/records/chat.ts';
import type { CompanyElsewhere } from '#shared/records/companies-elsewhere.ts';
import type { CrmLink } from '#shared/records/crm.ts';
import type { Mailbox } from '#shared/records/mailboxes.ts';
import type { OrganizationUnread } from '#shared/records/me.ts';
import type { MyNickname, Person, PictureVersion, TeamNickname } from '#shared/records/people.ts';
import type { QimoStatus } from '#shared/records/qimo.ts';
import type { VavadoSettings } from '#shared/records/settings.ts';
import type { Category, InboxWhose, SavedReply, SortingRule, TicketCounts } from '#shared/records/tickets.ts';
import type { VavadoSettingsChange } from '#shared/rules/vavado-settings.ts';
import { apiRequest, readList } from './api.ts';
import { type HomeOwner, readHomeCache, writeHomeCache } from './device/home-cache.ts';
import { isNews } from './live/stale-on.ts';
import { useIsGuest } from './me.tsx';
import { byName, byTitle } from './name-order.ts';
import { appQueryCache, noteShown } from './query-cache.ts';

/**
 * Whether its first answer may be there any moment. Buttons that wait for different answers come together then: one after
 * another, they would push each other about.
 */
export const isComing = ({ isLoading, failureCount }: Pick<UseQueryResult, 'isLoading' | 'failureCount'>) =>
  isLoading && failureCount === 0;

const sidebarKey = ['varno', 'chat', 'sidebar'] as const;

/**
 * Until the server answers, what the device kept stands in its place. `owner` is missing while nobody knows yet who is
 * signed in, see `useKeepFirstSidebar`.
 */
export const chatSidebarQuery = (owner?: HomeOwner) =>
  queryOptions({
    queryKey: sidebarKey,
    meta: {
      staleOn: {
        message: isNews,
        conversation: true,
        sidebar: true,
        notification: true,
      },
      inBadge: true,
    },
    queryFn: async () => {
      const read = await apiRequest<ChatSidebar>('GET', '/chat/sidebar');
      const channels = byTitle(read.channels);
      const side = { ...read, channels };
      if (owner) writeHomeCache(owner, side);
      return side;
    },
    initialData: () => owner && readHomeCache(owner),
    initialDataUpdatedAt: 0,
    refetchInterval: 30_000,
  });

export const loadedSidebar = () => appQueryCache.getQueryData<ChatSidebar>(sidebarKey);

/** Shows in the sidebar that the person has read a conversation. What it read since then is newer. */
export function showReadMark(conversationId: string, mark: ReadMark, askedAt: number): void {
  const state = appQueryCache.getQueryState(sidebarKey);
  if (!state || state.dataUpdatedAt > askedAt || state.fetchStatus !== 'idle' || state.isInvalidated) return;
  const marked = (conversation: Conversation) =>
    conversation.id === conversationId ? { ...conversation, ...mark, unread: 0 } : conversation;
  appQueryCache.setQueryData(
    sidebarKey,
    (side?: ChatSidebar) =>
      side && { ...side, channels: side.channels.map(marked), direct: side.direct.map(marked) },
    { updatedAt: state.dataUpdatedAt },
  );
  noteShown(sidebarKey, mark);
}

/** The person's companies in the maker's other apps: asked once, and never missed when they do not come. */
const companiesElsewhereQuery = queryOptions({
  queryKey: ['varno', 'companies-elsewhere'],
  meta: { staleOn: {} },
  queryFn: () => readList<CompanyElsewhere>('/organizations/elsewhere'),
  staleTime: Number.POSITIVE_INFINITY,
  retry: false,
  refetchOnWindowFocus: false,
});
const noCompanies: readonly CompanyElsewhere[] = [];
export const useCompaniesElsewhere = () => useQuery(companiesElsewhereQuery).data ?? noCompanies;

export const ticketCountsQuery = queryOptions({
  queryKey: ['varno', 'counts'],
  meta: { staleOn: { ticket: true } },
  queryFn: () => apiRequest<TicketCounts>('GET', '/tickets/counts'),
  refetchInterval: 30_000,
});
/** Nothing for guests. */
export const useTicketCounts = () => useQuery({ ...ticketCountsQuery, enabled: !useIsGuest() });

export const mailboxesQuery = queryOptions({
  queryKey: ['varno', 'mailboxes'],
  meta: { staleOn: { settings: true, people: true } },
  queryFn: async () => byName(await readList<Mailbox>('/mailboxes')),
  refetchInterval: ({ state }) => (state.data?.some(isReadingOlderMail) ? 15_000 : false),
});
export const useMailboxes = () => useQuery(mailboxesQuery);

const isReadingOlderMail = ({ older }: Mailbox) =>
  older !== null && (older.measuring || older.history.state === 'running');

const categoriesQuery = queryOptions({
  queryKey: ['varno', 'categories'],
  meta: { staleOn: { settings: true } },
  queryFn: () => readList<Category>('/categories'),
});
export const useCategories = () => useQuery(categoriesQuery);

const rulesQuery = queryOptions({
  queryKey: ['varno', 'rules'],
  // Each tells how many tickets it has sorted.
  meta: { staleOn: { settings: true, ticket: true } },
  queryFn: () => readList<SortingRule>('/rules'),
});
export const useRules = () => useQuery(rulesQuery);

export const inboxWhoseQuery = queryOptions({
  queryKey: ['varno', 'inbox-whose'],
  meta: { staleOn: {} },
  queryFn: () => apiRequest<InboxWhose>('GET', '/inbox-whose'),
  retry: false,
});
/** Nothing for guests. */
export const useInboxWhose = () => useQuery({ ...inboxWhoseQuery, enabled: !useIsGuest() });

export const peopleQuery = queryOptions({
  queryKey: ['varno', 'people'],
  meta: { staleOn: { people: true } },
  queryFn: async () => byName(await readList<Person>('/people')),
});
export const usePeople = () => useQuery(peopleQuery);

/** For people who were ticked earlier: whoever has left the team since then stands in no list to be unticked. */
export function useStillThere(membershipIds: readonly string[]): readonly string[] {
  const people = usePeople().data;
  return people
    ? membershipIds.filter((id) => people.some(({ membershipId }) => membershipId === id))
    : membershipIds;
}

export const savedRepliesQuery = queryOptions({
  queryKey: ['varno', 'saved-replies'],
  meta: { staleOn: { settings: true } },
  queryFn: async () => byName(await readList<SavedReply>('/saved-replies')),
});
export const useSavedReplies = () => useQuery(savedRepliesQuery);

export const myRepliesQuery = queryOptions({
  queryKey: ['varno', 'my-replies'],
  meta: { staleOn: {} },
  queryFn: async () => byName(await readList<SavedReply>('/my-replies')),
});
/** The person's own saved replies. Nothing for guests. */
export const useMyReplies = () => useQuery({ ...myRepliesQuery, enabled: !useIsGuest() });

export const vavadoSettingsQuery = queryOptions({
  queryKey: ['varno', 'settings'],
  meta: { staleOn: { settings: true, people: true } },
  queryFn: () => apiRequest<VavadoSettings>('GET', '/varno-settings'),
});
export const changeSettings = (change: VavadoSettingsChange) =>
  apiRequest<VavadoSettings>('PATCH', '/varno-settings', change);
/** Nothing for guests. */
export const useVavadoSettings = () => useQuery({ ...vavadoSettingsQuery, enabled: !useIsGuest() });

export const qimoStatusQuery = queryOptions({
  queryKey: ['varno', 'ketto-ai'],
  meta: { staleOn: { settings: true } },
  queryFn: () => apiRequest<QimoStatus>('GET', '/ketto-ai'),
});
export const changeQimoConsent = (agree: boolean) =>
  apiRequest<QimoStatus>('PUT', '/ketto-ai/consent', { agree });
/** Where the team and the person stand with Halvo Qimo. Nothing for guests. */
export const useQimoStatus = () => useQuery({ ...qimoStatusQuery, enabled: !useIsGuest() });

const crmLinkQuery = queryOptions({
  queryKey: ['varno', 'crm-link'],
  meta: { staleOn: { settings: true } },
  queryFn: () => apiRequest<CrmLink>('GET', '/crm-link'),
});
/** Nothing for guests. */
export const useCrmLink = () => useQuery({ ...crmLinkQuery, enabled: !useIsGuest() });

/** The unread messages of each of the person's organizations, by its id. */
const orgUnreadQuery = queryOptions({
  queryKey: ['varno', 'organizations', 'unread'],
  meta: { staleOn: {} },
  queryFn: () => apiRequest<{ data?: OrganizationUnread[] }>('GET', '/me/unread'),
  select: ({ data = [] }) => new Map(data.map(({ organizationId, unread }) => [organizationId, unread])),
  staleTime: 30_000,
  refetchInterval: 60_000,
});
export const useOrgUnread = (enabled = true) => useQuery({ ...orgUnreadQuery, enabled });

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
    meta: { staleOn: { people: true } },
    queryFn: () => apiRequest<MyNickname>('GET', '/me/nickname'),
    staleTime: 60_000,
  });

export const teamNicknamesQuery = (organizationId: string | undefined) =>
  queryOptions({
    queryKey: ['varno', 'team', 'nicknames', organizationId],
    meta: { staleOn: { people: true } },
    queryFn: () => readList<TeamNickname>('/team/nicknames'),
  });
