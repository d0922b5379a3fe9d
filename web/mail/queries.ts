import { useQuery } from '@tanstack/react-query';
import type { EmailFiles } from '#shared/records/mailboxes.ts';
import { apiRequest } from '#web/foundation/api.ts';

export const useEmailFiles = (key: string) =>
  useQuery({
    queryKey: ['varno', 'email-files', key],
    queryFn: () => apiRequest<EmailFiles>('GET', emailFilesPath(key)),
  });

export const emailFileUrl = (key: string, fileId: string): string =>
  `/api/v1${emailFilesPath(key)}/${fileId}`;

const emailFilesPath = (key: string) => `/email-files/${encodeURIComponent(key)}`;
