/*
 * Reads storage usage and the files behind an email key, and builds the address of a single file.
 * The list request and the file address share one path helper, so they stay in step.
 */
import { queryOptions, useQuery } from '@tanstack/react-query';
import type { StorageUsage } from '#shared/records/files.ts';
import type { EmailFiles } from '#shared/records/mailboxes.ts';
import { apiRequest } from '#web/foundation/api.ts';

const storageQuery = queryOptions({
  queryKey: ['varno', 'storage'],
  meta: { staleOn: {} },
  queryFn: () => apiRequest<StorageUsage>('GET', '/storage'),
});

export const useStorage = (enabled: boolean) => useQuery({ ...storageQuery, enabled });

export const useEmailFiles = (key: string) =>
  useQuery({
    queryKey: ['varno', 'email-files', key],
    meta: { staleOn: {} },
    queryFn: () => apiRequest<EmailFiles>('GET', emailFilesPath(key)),
  });

/**
 * The prefix is added here because the address is used as it stands, while paths given to
 * apiRequest go without it.
 */
export const emailFileUrl = (key: string, fileId: string): string =>
  `/api/v1${emailFilesPath(key)}/${fileId}`;

/**
 * Encoding keeps the key within one path segment: "a/b" becomes "a%2Fb".
 */
const emailFilesPath = (key: string) => `/email-files/${encodeURIComponent(key)}`;
