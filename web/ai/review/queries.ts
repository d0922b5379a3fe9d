/** What waits for a decision, and the weekly check-ins. */
import { queryOptions, useQuery } from '@tanstack/react-query';
import type { QimoCheckinList, QimoReview } from '#shared/records/qimo-reviews.ts';
import type { DismissReview, ReviewQuery } from '#shared/rules/qimo-reviews.ts';
import { apiRequest, queryString } from '#web/foundation/api.ts';
import { appQueryCache, showAnswer } from '#web/foundation/query-cache.ts';
import { habitsQuery } from '../asks/queries.ts';

export type Scope = ReviewQuery['scope'];

const reviewKey = ['varno', 'ketto-ai', 'review'] as const;

/** It tells of all tickets at once, so it is not read again with every change of one. */
const reviewQuery = (scope: Scope) =>
  queryOptions({
    queryKey: [...reviewKey, scope],
    meta: { staleOn: {} },
    queryFn: () => apiRequest<QimoReview>('GET', `/ketto-ai/review${queryString({ scope })}`),
    refetchInterval: 60_000,
  });
export const useQimoReview = (scope: Scope, enabled = true) => useQuery({ ...reviewQuery(scope), enabled });

const checkinsQuery = queryOptions({
  queryKey: ['varno', 'ketto-ai', 'checkins'],
  // On Mondays its news come with it.
  meta: { staleOn: { notification: true } },
  queryFn: () => apiRequest<QimoCheckinList>('GET', '/ketto-ai/checkins'),
  refetchInterval: ({ state }) => (state.data?.checkins.some(isWriting) ? 3000 : false),
});
export const useCheckins = (enabled: boolean) => useQuery({ ...checkinsQuery, enabled });

export const isWriting = ({ status }: QimoCheckinList['checkins'][number]): boolean => status === 'writing';

/** After a change, and when somebody asks for it. */
export const refreshReview = async (): Promise<void> => {
  await Promise.all(
    [reviewKey, habitsQuery.queryKey, checkinsQuery.queryKey].map((queryKey) =>
      appQueryCache.invalidateQueries({ queryKey }, { throwOnError: true }),
    ),
  );
};

/** Nobody waits for it: the next one comes within a minute. */
export const reviewChanged = (): void => void refreshReview().catch(() => {});

export const dismissReview = (dismissed: DismissReview) =>
  apiRequest('POST', '/ketto-ai/review/dismiss', dismissed);

const showCheckins = async (list: QimoCheckinList) => {
  await showAnswer(checkinsQuery, list);
};

export const askForCheckin = async () =>
  showCheckins(await apiRequest<QimoCheckinList>('POST', '/ketto-ai/checkins'));

/** The person has it before their eyes. */
export const markCheckinSeen = (id: string): void =>
  void apiRequest('POST', `/ketto-ai/checkins/${id}/seen`).catch(() => {});

export const settleMove = async (checkinId: string, moveId: string, state: 'done' | 'dismissed') =>
  showCheckins(
    await apiRequest<QimoCheckinList>('PATCH', `/ketto-ai/checkins/${checkinId}/moves/${moveId}`, { state }),
  );
