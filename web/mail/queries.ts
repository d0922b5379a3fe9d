import { queryOptions, useQuery } from '@tanstack/react-query';
import type { StorageUsage } from '#shared/records/files.ts';
import { apiRequest } from '#web/foundation/api.ts';

const storageQuery = queryOptions({
  queryKey: ['varno', 'storage'],
  queryFn: () => apiRequest<StorageUsage>('GET', '/storage'),
});

export const useStorage = (enabled: boolean) => useQuery({ ...storageQuery, enabled });
