/** What a team and its people set of Halvo Qimo. */
import { queryOptions, useQuery } from '@tanstack/react-query';
import type { AssignPerson, QimoLimit, QimoStatus } from '#shared/records/qimo.ts';
import type { SavedProfile } from '#shared/records/qimo-setup.ts';
import type { AiSwitches } from '#shared/rules/ai-settings.ts';
import type { BusinessProfile } from '#shared/rules/qimo-setup.ts';
import { EMPTY_PROFILE } from '#shared/vocabulary/qimo-setup.ts';
import { apiRequest } from '#web/foundation/api.ts';
import { changeQimoConsent, qimoStatusQuery } from '#web/foundation/queries.ts';
import { appQueryCache, showAnswer } from '#web/foundation/query-cache.ts';

/**
 * Common start of the keys for the limit, the people and the profile. TanStack Query matches keys
 * by prefix, so a filter on these two parts reaches all three.
 */
const base = ['varno', 'ketto-ai'] as const;
/**
 * TanStack Query gives `meta` no meaning of its own: the flags work through whatever code reads
 * them.
 */
const staleOn = { settings: true } as const;

/**
 * Team switches and personal consent both answer with a full status, so both end here. Waiting for
 * `showAnswer` before returning means a mutation's success handler, and its toast, come after that
 * step.
 */
async function showStatus(status: QimoStatus): Promise<QimoStatus> {
  await showAnswer(qimoStatusQuery, status);
  return status;
}

/**
 * Takes just the switches to change, such as `{ autoDrafts: true }`.
 */
export const turnSwitch = async (change: AiSwitches) =>
  showStatus(await apiRequest<QimoStatus>('PATCH', '/ketto-ai', change));

export const allowForMe = async (agree: boolean) => showStatus(await changeQimoConsent(agree));

/** Tells by an event that the two are joined now. */
export const joinCrm = () => apiRequest('POST', '/ketto-ai/link/join', {});

const limitQuery = queryOptions({
  queryKey: [...base, 'limit'],
  meta: { staleOn },
  queryFn: () => apiRequest<QimoLimit>('GET', '/ketto-ai/limit'),
});
export const useQimoLimit = () => useQuery(limitQuery);

/**
 * Counts in tokens, not millions; null stands for a field left blank.
 */
export const changeLimit = async (monthlyTokens: number | null) =>
  showAnswer(limitQuery, await apiRequest<QimoLimit>('PUT', '/ketto-ai/limit', { monthlyTokens }));

type People = { people: AssignPerson[] };

/**
 * Goes stale on changes to people too, since its answer is a list of them.
 */
const assignPeopleQuery = queryOptions({
  queryKey: [...base, 'assign', 'people'],
  meta: { staleOn: { settings: true, people: true } },
  queryFn: () => apiRequest<People>('GET', '/ketto-ai/assign/people'),
});
export const useAssignPeople = () => useQuery(assignPeopleQuery);

/**
 * Sends one person's handles but gets the whole list back, which is why the answer can stand in
 * for the query's data.
 */
export const saveHandles = async (change: Pick<AssignPerson, 'membershipId' | 'handles'>) =>
  showAnswer(assignPeopleQuery, await apiRequest<People>('PUT', '/ketto-ai/assign/people', change));

type Profile = { profile: SavedProfile | null };

const profileQuery = queryOptions({
  queryKey: [...base, 'profile'],
  meta: { staleOn },
  queryFn: () => apiRequest<Profile>('GET', '/ketto-ai/profile'),
});
export const useProfile = () => useQuery(profileQuery);

/** Puts the edited fields over the newest profile: a colleague may have changed others meanwhile. */
export async function saveProfile(edits: Partial<BusinessProfile>): Promise<void> {
  // A `staleTime` of 0 makes a cached copy count as old, so the merge starts from the server's
  // profile.
  const { profile } = await appQueryCache.fetchQuery({ ...profileQuery, staleTime: 0 });
  // Takes the two bookkeeping fields off, so that they are not sent back. The fallback carries
  // them merely to have the same shape when no profile is saved yet.
  const {
    updatedAt: _,
    updatedBy: __,
    ...newest
  } = profile ?? { ...EMPTY_PROFILE, updatedAt: '', updatedBy: null };
  // Edits are spread last and win: a newest `{ a: 1, b: 2 }` with edits `{ b: 3 }` is sent as `{
  // a: 1, b: 3 }`.
  await showAnswer(
    profileQuery,
    await apiRequest<Profile>('PUT', '/ketto-ai/profile', { ...newest, ...edits }),
  );
}
