import { queryOptions, useQuery } from '@tanstack/react-query';
import type { MyWork } from '#shared/records/my-work.ts';
import { apiRequest } from '#web/foundation/api.ts';
import { useIsGuest } from '#web/foundation/me.tsx';
import { loadedSidebar } from '#web/foundation/queries.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';

export const myWorkQuery = queryOptions({
  queryKey: ['varno', 'my-work'],
  meta: {
    staleOn: {
      ticket: true,
      notification: true,
      sidebar: true,
      saved: true,
      message: ({ conversationId, messageId, onlyChanged }) =>
        onlyChanged ? isListed(messageId) : !isChannel(conversationId),
    },
    inBadge: true,
  },
  queryFn: () => apiRequest<MyWork>('GET', '/my-work'),
  refetchInterval: 30_000,
});
/** Nothing for guests. */
export const useMyWork = () => useQuery({ ...myWorkQuery, enabled: !useIsGuest() });

/** What is said in a channel goes to everyone there. Whom it concerns gets a notification too. */
const isChannel = (id: string): boolean =>
  loadedSidebar()?.channels.some((channel) => channel.id === id) ?? false;

function isListed(messageId: string): boolean {
  const { saved = [], notifications = [] } = appQueryCache.getQueryData<MyWork>(['varno', 'my-work']) ?? {};
  return (
    saved.some(({ id }) => id === messageId) || notifications.some(({ message }) => message?.id === messageId)
  );
}
