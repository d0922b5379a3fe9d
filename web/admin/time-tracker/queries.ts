/*
 * Reads and changes two separate links to Halvo Time over the API: who is on the clock, under
 * /time-suite, and time off requests, under /time-link. Reads are cached queries marked as stale
 * on settings, while the calls that start or end a link are plain requests that touch no cache
 * themselves.
 */
import { queryOptions, useQuery } from '@tanstack/react-query';
import { useMemo } from 'react';
import type { TimeClockPeople, TimeOffLink, TimeSuiteLink } from '#shared/records/time-tracker.ts';
import { MINUTE_MS } from '#shared/vocabulary/durations.ts';
import { apiRequest } from '#web/foundation/api.ts';
import { useIsGuest, useMe } from '#web/foundation/me.tsx';

/**
 * One shared object, so the memo in useTimePeople keeps its Map while there is no answer.
 */
const noTimePeople: TimeClockPeople = { connected: false, people: [], me: null, clockUrl: null };

const timePeopleQuery = queryOptions({
  queryKey: ['varno', 'time-suite', 'people'],
  meta: { staleOn: { settings: true } },
  queryFn: () => apiRequest<TimeClockPeople>('GET', '/time-suite/people'),
  staleTime: MINUTE_MS,
  // Polls only while the last answer said connected; with no data or connected false, the timer is
  // off.
  refetchInterval: ({ state }) => (state.data?.connected ? MINUTE_MS : false),
  retry: false,
});

/** Who is on the clock, on a break, on leave or off, as Halvo Time tells about once a minute. */
export function useTimePeople() {
  const isGuest = useIsGuest();
  // Guests and people without an organization send no request.
  const enabled = useMe().me.organization !== null && !isGuest;
  const { data = noTimePeople } = useQuery({ ...timePeopleQuery, enabled });
  const byMember = useMemo(() => new Map(data.people.map((person) => [person.membershipId, person])), [data]);
  return { ...data, byMember };
}

const timeSuiteQuery = queryOptions({
  queryKey: ['varno', 'time-suite', 'link'],
  meta: { staleOn: { settings: true } },
  queryFn: () => apiRequest<TimeSuiteLink>('GET', '/time-suite'),
});
export const useTimeSuiteLink = () => useQuery(timeSuiteQuery);

/** Answers the page of Halvo Time on which the connection is allowed. */
export const startTimeSuite = () => apiRequest<{ url: string }>('POST', '/time-suite/start');

export const endTimeSuite = () => apiRequest('DELETE', '/time-suite');

const timeOffQuery = queryOptions({
  queryKey: ['varno', 'time-link'],
  meta: { staleOn: { settings: true } },
  queryFn: () => apiRequest<TimeOffLink>('GET', '/time-link'),
});
export const useTimeOffLink = () => useQuery(timeOffQuery);

export const connectTimeOff = (eventsUrl: string) =>
  apiRequest<{ code: string }>('POST', '/time-link', { eventsUrl });

export const endTimeOff = () => apiRequest('DELETE', '/time-link');
