/** What the team asks about visits by Halvo Support. All of it is read again when a code or a visit changes. */
import { queryOptions, useQuery } from '@tanstack/react-query';
import type {
  NewSupportCode,
  RecordedVisit,
  SupportAccess,
  SupportBanner,
} from '#shared/records/support-visits.ts';
import type { ShownItemKind, SupportMode } from '#shared/vocabulary/support-visits.ts';
import { apiRequest, readList } from '#web/foundation/api.ts';
import { askAgain } from '#web/foundation/ask-again.ts';
import { useIsGuest } from '#web/foundation/me.tsx';
import { hearServerClock, onThisClock } from '#web/foundation/server-clock.ts';

const meta = { staleOn: { support_visit: true } } as const;

/** Their times are the server's, whatever the device's clock says. */
async function readWithClock<Answer extends { now: string }>(path: string): Promise<Answer> {
  const answer = await apiRequest<Answer>('GET', path);
  hearServerClock(answer);
  return answer;
}

const USUAL_MS = 60_000;

/** When to ask again: right after the visit's end, which nobody may tell of. */
export function nextLook(expiresAt: string | undefined, now = Date.now()): number {
  if (expiresAt === undefined) return USUAL_MS;
  const left = onThisClock(Date.parse(expiresAt)) - now;
  if (left <= 0) return 5000;
  return left < USUAL_MS ? left + 1000 : USUAL_MS;
}

const bannerQuery = queryOptions({
  queryKey: ['varno', 'support', 'banner'],
  meta,
  queryFn: () => readWithClock<SupportBanner>('/support/banner'),
  refetchInterval: ({ state }) => nextLook(state.data?.visit?.expiresAt),
});

/** Nothing for guests. */
export const useSupportBanner = () => useQuery({ ...bannerQuery, enabled: !useIsGuest() });

const accessQuery = queryOptions({
  queryKey: ['varno', 'support', 'access'],
  meta,
  queryFn: () => readWithClock<SupportAccess>('/support/access'),
});
export const useSupportAccess = () => useQuery(accessQuery);

const visitsQuery = queryOptions({
  queryKey: ['varno', 'support', 'visits'],
  meta,
  queryFn: () => readList<RecordedVisit>('/support/visits'),
});
export const useSupportVisits = () => useQuery(visitsQuery);

export async function makeSupportCode(asked: { mode: SupportMode; hours: number }): Promise<NewSupportCode> {
  const code = await apiRequest<NewSupportCode>('POST', '/support/codes', asked);
  hearServerClock(code);
  return code;
}

// Nobody may be told that something is hidden, or somebody still here, because an answer got lost. Each of these counts once.

export const cancelSupportCode = (id: string) => askAgain(() => apiRequest('DELETE', `/support/codes/${id}`));

export const endSupportVisit = (visitId: string) =>
  askAgain(() => apiRequest('POST', `/support/visits/${visitId}/end`));

export const showItem = (visitId: string, kind: ShownItemKind, id: string) =>
  askAgain(() => apiRequest('POST', `/support/visits/${visitId}/show`, { kind, id }));

export const stopShowingItem = (visitId: string, shownId: string) =>
  askAgain(() => apiRequest('DELETE', `/support/visits/${visitId}/show/${shownId}`));
