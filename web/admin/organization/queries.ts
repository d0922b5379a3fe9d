/*
 * Holds the requests for the organization and its exports, together with the cached queries that
 * the pages read. Changes go to the server first; the saved details then come back as the answer,
 * while the list of exports is read again. While an export is underway, that list also refreshes
 * on a timer.
 */
import { queryOptions, useQuery } from '@tanstack/react-query';
import type { DataExport, DataExports, OrganizationDetails } from '#shared/records/organizations.ts';
import { apiRequest } from '#web/foundation/api.ts';
import { appQueryCache, showAnswer } from '#web/foundation/query-cache.ts';

export const organizationQuery = queryOptions({
  queryKey: ['varno', 'company'],
  meta: { staleOn: { settings: true } },
  queryFn: () => apiRequest<OrganizationDetails>('GET', '/company'),
});
export const useOrganization = () => useQuery(organizationQuery);

/** What people can change, as they type it. */
export type TypedDetails = Record<'name' | 'timezone' | 'address' | 'phone' | 'email' | 'website', string>;

/**
 * The answer to the change is the full details, so it is handed to showAnswer for this query
 * instead of asking once more.
 */
export async function saveOrganization(changed: Partial<TypedDetails>): Promise<void> {
  await showAnswer(organizationQuery, await apiRequest<OrganizationDetails>('PATCH', '/company', changed));
}

export const deleteOrganization = (confirmName: string) =>
  apiRequest('POST', '/company/delete', { confirmName });

export const isUnderway = ({ status }: DataExport): boolean => status === 'queued' || status === 'running';

const exportsQuery = queryOptions({
  queryKey: ['varno', 'exports'],
  meta: { staleOn: {} },
  queryFn: () => apiRequest<DataExports>('GET', '/exports'),
  // Looks at the newest list after each read. One queued or running export is enough to ask again
  // after 4000 ms; when none is left, or nothing has been read yet, the timer stops. Starting an
  // export reads the list again, which sets it going anew.
  refetchInterval: ({ state }) => (state.data?.exports.some(isUnderway) ? 4000 : false),
});
export const useExports = () => useQuery(exportsQuery);

/**
 * Gives back the promise of the new read. As finally waits for it, starting and removing stay
 * pending until a list on screen has been refreshed.
 */
const readAgain = () => appQueryCache.invalidateQueries({ queryKey: exportsQuery.queryKey });

/** Also when no answer came: the list tells what has become of it. */
export const startExport = () => apiRequest('POST', '/exports').finally(readAgain);
export const removeExport = (id: string) => apiRequest('DELETE', `/exports/${id}`).finally(readAgain);

export const exportDownloadUrl = ({ id }: DataExport): string => `/api/v1/exports/${id}/download`;
