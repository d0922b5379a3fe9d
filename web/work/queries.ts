/*
 * Holds the requests behind My work, the search, nicknames and the profile picture. The list and
 * the search are cached queries whose `staleOn` names the events that make them old. Changing a
 * picture writes the answer into the cached list of pictures first and then has that list read
 * again.
 */
import { queryOptions, useQuery } from '@tanstack/react-query';
import type { MyWork } from '#shared/records/my-work.ts';
import type { MyNickname, PictureVersion } from '#shared/records/people.ts';
import type { SearchResults } from '#shared/records/search.ts';
import { apiRequest, queryString, sendBytes } from '#web/foundation/api.ts';
import { useIsGuest } from '#web/foundation/me.tsx';
import { loadedSidebar, picturesQuery } from '#web/foundation/queries.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { ownTimeZone } from '#web/foundation/time-zones.ts';

export const myWorkQuery = queryOptions({
  queryKey: ['varno', 'my-work'],
  meta: {
    staleOn: {
      ticket: true,
      notification: true,
      sidebar: true,
      saved: true,
      // A changed message matters if the list shows it, a new one if it was not said in a channel.
      // As long as the sidebar is not loaded, no channel is recognized, so a new message counts as
      // one that matters.
      message: ({ conversationId, messageId, onlyChanged }) =>
        onlyChanged ? isListed(messageId) : !isChannel(conversationId),
    },
    inBadge: true,
  },
  queryFn: () => apiRequest<MyWork>('GET', `/my-work${queryString({ tz: ownTimeZone() })}`),
  refetchInterval: 30_000,
});
/** Nothing for guests. */
export const useMyWork = () => useQuery({ ...myWorkQuery, enabled: !useIsGuest() });

/** What is said in a channel goes to everyone there. Whom it concerns gets a notification too. */
const isChannel = (id: string): boolean =>
  loadedSidebar()?.channels.some((channel) => channel.id === id) ?? false;

/**
 * Looks through the cached answer, and finds nothing while there is none. The key has to stay the
 * same as that of myWorkQuery.
 */
function isListed(messageId: string): boolean {
  const { saved = [], notifications = [] } = appQueryCache.getQueryData<MyWork>(['varno', 'my-work']) ?? {};
  return (
    saved.some(({ id }) => id === messageId) || notifications.some(({ message }) => message?.id === messageId)
  );
}

/** An answer is as old as its search: nothing changes it under the reader's eyes. */
export const searchAllQuery = (q: string) =>
  queryOptions({
    queryKey: ['varno', 'search', { q }],
    meta: { staleOn: {} },
    queryFn: () => apiRequest<SearchResults>('GET', `/search${queryString({ q })}`),
  });
export const useSearch = (q: string) => useQuery(searchAllQuery(q));

/** Whose nickname: the person's own, or a colleague's by their membership. */
export const saveNickname = (whose: string, nickname: string | null) =>
  apiRequest<MyNickname>('PUT', whose === 'me' ? '/me/nickname' : `/team/${whose}/nickname`, { nickname });

/** A small JPEG. Everyone's pages read the pictures again. */
export async function uploadMyPicture(picture: Blob): Promise<PictureVersion> {
  // The type is fixed, so callers have to hand over a JPEG, as pictureFromPhoto makes it.
  const answer = await sendBytes<PictureVersion>('PUT', '/me/picture', picture, {
    'Content-Type': 'image/jpeg',
  });
  showPicture(answer.membershipId, answer);
  return answer;
}

/**
 * The request removes the person's own picture whatever the id says; the id picks the entry to
 * take out of the cache.
 */
export async function removeMyPicture(membershipId: string): Promise<void> {
  await apiRequest('DELETE', '/me/picture');
  showPicture(membershipId, null);
}

function showPicture(membershipId: string, version: PictureVersion | null): void {
  // Takes the member's old entry out before adding the new one, so that nobody is listed twice. A
  // null version adds nothing.
  appQueryCache.setQueryData(picturesQuery.queryKey, (pictures) => [
    ...(pictures ?? []).filter((one) => one.membershipId !== membershipId),
    ...(version ? [version] : []),
  ]);
  // Not awaited: the caller goes on with the list as written above.
  void appQueryCache.invalidateQueries(picturesQuery);
}
