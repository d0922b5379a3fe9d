/*
 * Holds the calendar requests to the server and the cached queries for status and events. Both
 * cache keys begin with the same two parts, so invalidating that prefix reaches the two of them,
 * while the longer events prefix leaves the status alone.
 */
import { queryOptions, useQuery } from '@tanstack/react-query';
import type {
  CalendarConnection,
  CalendarConnectResult,
  CalendarEvent,
  CalendarStatus,
} from '#shared/records/calendars.ts';
import type { NewCalendarEvent } from '#shared/rules/calendars.ts';
import type { Attempt } from '#shared/vocabulary/attempts.ts';
import { CALENDAR_PAGES, type CalendarProvider, type CalendarRange } from '#shared/vocabulary/calendars.ts';
import { apiRequest, LONG_PATIENCE_MS, queryString, readList } from '#web/foundation/api.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { ownTimeZone } from '#web/foundation/time-zones.ts';

/** Older servers tell of the one at Google alone. */
type OlderStatus = Omit<CalendarConnection, 'provider'>;

const calendarQuery = queryOptions({
  queryKey: ['varno', 'calendar'],
  meta: { staleOn: { calendar: true } },
  queryFn: async (): Promise<CalendarConnection[]> => {
    const status = await apiRequest<CalendarStatus | OlderStatus>('GET', '/calendar');
    // A newer answer has `providers` and is passed on as it is. An older one, such as `{
    // connected: true, … }`, becomes a list with a single `google` entry, so the callers only ever
    // see a list.
    return 'providers' in status ? status.providers : [{ provider: 'google', ...status }];
  },
});
/** The person's own calendars, connected or not. */
export const useCalendarStatus = () => useQuery(calendarQuery);

/**
 * The range is part of the key, so each range is cached by itself. The time zone is read anew at
 * each fetch and is not in the key.
 */
const eventsQuery = (range: CalendarRange) =>
  queryOptions({
    queryKey: ['varno', 'calendar', 'events', range],
    meta: { staleOn: { calendar: true } },
    queryFn: () => readList<CalendarEvent>(`/calendar/events${queryString({ range, tz: ownTimeZone() })}`),
  });
export const useCalendarEvents = (range: CalendarRange) => useQuery(eventsQuery(range));

/** Answers the provider's page. */
export function startConnect(provider: CalendarProvider, client?: 'desktop'): Promise<{ url: string }> {
  // Matches the whole path: `/app/integrations` gives `integrations` if that is among the pages,
  // and a path that matches none leaves `back` undefined.
  const back = CALENDAR_PAGES.find((page) => location.pathname === `/app/${page}`);
  return apiRequest('POST', '/calendar/connect', { provider, client, back });
}

/** `answer`: what the provider said. */
export const finishConnect = (answer: Readonly<Record<string, string>>) =>
  apiRequest<CalendarConnectResult>('POST', '/calendar/finish', answer, { patience: LONG_PATIENCE_MS });

export const disconnect = (provider: CalendarProvider) =>
  apiRequest('DELETE', `/calendar${queryString({ provider })}`);

/**
 * Resolves once the event is made, without waiting for the refetch of the event lists. A failed
 * request throws before anything is invalidated.
 */
export async function makeEvent(event: Partial<NewCalendarEvent> & Attempt): Promise<void> {
  await apiRequest('POST', '/calendar/events', event, { patience: LONG_PATIENCE_MS });
  // The provider tells nobody.
  void appQueryCache.invalidateQueries({ queryKey: ['varno', 'calendar', 'events'] });
}
