/** The people whom somebody has at hand: at the top of the sidebar, and wherever one chooses for whom something is. */
import { queryOptions, useQuery } from '@tanstack/react-query';
import type { SpeedDialPerson } from '#shared/records/chat.ts';
import { apiRequest, readList } from '#web/foundation/api.ts';
import { useIsGuest } from '#web/foundation/me.tsx';
import { showAnswer } from '#web/foundation/query-cache.ts';

const speedDialQuery = queryOptions({
  queryKey: ['varno', 'chat', 'speed-dial'],
  meta: { staleOn: { people: true, conversation: true } },
  queryFn: () => readList<SpeedDialPerson>('/chat/speed-dial'),
  staleTime: 60_000,
});

/** Nothing for guests. */
export const useSpeedDialPeople = () => useQuery({ ...speedDialQuery, enabled: !useIsGuest() });

/** Those who are pinned stay there; the others are suggestions, which change. */
export async function pinPerson(membershipId: string, pinned: boolean): Promise<void> {
  const { data } = await apiRequest<{ data: SpeedDialPerson[] }>(
    pinned ? 'PUT' : 'DELETE',
    `/chat/speed-dial/${membershipId}`,
  );
  await showAnswer(speedDialQuery, data);
}
