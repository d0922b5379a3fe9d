/** Set-ups of the inbox, from somebody's own words. */
import { queryOptions, useQuery } from '@tanstack/react-query';
import type { QimoSetup, SetupApplied, SetupInList } from '#shared/records/qimo-setup.ts';
import type { NewSetup, SetupItemChange } from '#shared/rules/qimo-setup.ts';
import { apiRequest } from '#web/foundation/api.ts';
import { askAgain } from '#web/foundation/ask-again.ts';
import { appQueryCache, showAnswer } from '#web/foundation/query-cache.ts';

type Answer = { setup: QimoSetup };

/**
 * Asks again every 2.5 seconds while at least one setup is generating; `false` ends the polling,
 * and also holds before the first data.
 */
const setupsQuery = queryOptions({
  queryKey: ['varno', 'ketto-ai', 'setups'],
  meta: { staleOn: { settings: true } },
  queryFn: () => apiRequest<{ setups: SetupInList[] }>('GET', '/ketto-ai/setups'),
  refetchInterval: ({ state }) =>
    state.data?.setups.some(({ work }) => work === 'generating') ? 2500 : false,
});
export const useSetups = () => useQuery(setupsQuery);

/**
 * Its key begins with the list's key, so invalidating the list without `exact` reaches the single
 * setups too.
 */
const setupQuery = (id: string) =>
  queryOptions({
    queryKey: ['varno', 'ketto-ai', 'setups', id],
    meta: { staleOn: { settings: true } },
    queryFn: () => apiRequest<Answer>('GET', `/ketto-ai/setups/${id}`),
    refetchInterval: ({ state }) => (state.data && isBeingWritten(state.data.setup) ? 2000 : false),
  });
export const useSetup = (id: string) => useQuery(setupQuery(id));

/**
 * Decides whether a single setup is polled on. One in stage 'extending' still counts after `work`
 * has left 'generating', unless `work` is 'failed': then the polling stops.
 */
const isBeingWritten = ({ work, stage }: QimoSetup) =>
  work === 'generating' || (stage === 'extending' && work !== 'failed');

/**
 * Stores a changed setup under its own key, then has the list read again. Both steps are awaited,
 * so a caller's `onSuccess` runs after them. The answer is handed back whole, with extra fields
 * such as `applied`.
 */
async function showSetup<Shown extends Answer>(answer: Shown): Promise<Shown> {
  await showAnswer(setupQuery(answer.setup.id), answer);
  // Without `exact` the setup stored one line above would be marked stale and fetched again.
  await appQueryCache.invalidateQueries({ queryKey: setupsQuery.queryKey, exact: true });
  return answer;
}

/** `key`: the same for each attempt, so that a lost answer leaves no second set-up behind. */
export const createSetup = async (setup: NewSetup, key: string) => {
  const headers = { 'Idempotency-Key': key };
  return showSetup(await askAgain(() => apiRequest<Answer>('POST', '/ketto-ai/setups', setup, { headers })));
};

/** Without an instruction, what failed is tried again. */
export const improveSetup = async (id: string, instruction?: string) =>
  showSetup(
    await apiRequest<Answer>('POST', `/ketto-ai/setups/${id}/improve`, instruction ? { instruction } : {}),
  );

export const changeItem = async (id: string, change: SetupItemChange) =>
  showSetup(await apiRequest<Answer>('PATCH', `/ketto-ai/setups/${id}/items`, change));

export const approveSetup = async (id: string) =>
  showSetup(await apiRequest<Answer & { applied: SetupApplied }>('POST', `/ketto-ai/setups/${id}/apply`));

/**
 * This answer brings no setup to store, so `showSetup` does not fit here; the single setup is read
 * again instead.
 */
export async function applyAgain(id: string): Promise<{ applied: SetupApplied }> {
  const answer = await apiRequest<{ applied: SetupApplied }>('POST', '/ketto-ai/setup/apply', { id });
  await appQueryCache.invalidateQueries(setupQuery(id));
  return answer;
}
