/*
 * Fetches a locked e-mail's door as a cached query, and posts the password to the same path
 * outside that cache.
 */
import { useQuery } from '@tanstack/react-query';
import type { LockedEmailDoor, UnlockedEmail } from '#shared/records/emails.ts';
import { apiRequest } from '#web/foundation/api.ts';

/**
 * A key `a/b` becomes `a%2Fb`, so it stays one path segment.
 */
const path = (key: string) => `/locked-emails/${encodeURIComponent(key)}`;

export const useLockedEmail = (key: string) =>
  useQuery({
    queryKey: ['varno', 'locked-email', key],
    meta: { staleOn: {} },
    queryFn: () => apiRequest<LockedEmailDoor>('GET', path(key)),
  });

export const openLockedEmail = (key: string, password: string) =>
  apiRequest<UnlockedEmail>('POST', path(key), { password });
