/** How large a person reads their e-mails. It is kept in their account, and on the device for a quick start. */
import { queryOptions, useQuery } from '@tanstack/react-query';
import {
  DEFAULT_EMAIL_TEXT_SIZE,
  EMAIL_TEXT_SIZES,
  type EmailTextSize,
} from '#shared/vocabulary/signatures.ts';
import { apiRequest } from '#web/foundation/api.ts';
import { keepOnDevice, readFromDevice } from '#web/foundation/device/device-storage.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';

const STORED = 'varno.emailTextSize';

const textSizeQuery = queryOptions({
  queryKey: ['varno', 'email-text-size'],
  meta: { staleOn: {} },
  queryFn: async () => {
    const { size } = await apiRequest<{ size: EmailTextSize }>('GET', '/me/text-size');
    keepOnDevice(STORED, size);
    return size;
  },
  initialData: () => EMAIL_TEXT_SIZES.find((size) => size === readFromDevice(STORED)),
  initialDataUpdatedAt: 0,
  staleTime: 60_000,
});

export const useEmailTextSize = (): EmailTextSize => useQuery(textSizeQuery).data ?? DEFAULT_EMAIL_TEXT_SIZE;

/** Shows at once; when it cannot be saved, the size from before comes back. */
export async function setEmailTextSize(size: EmailTextSize): Promise<void> {
  const { queryKey } = textSizeQuery;
  await appQueryCache.cancelQueries({ queryKey });
  const previous = appQueryCache.getQueryData(queryKey) ?? DEFAULT_EMAIL_TEXT_SIZE;
  show(size);
  try {
    await apiRequest('PUT', '/me/text-size', { size });
  } catch {
    show(previous);
    // Without an answer it may have been saved all the same.
    void appQueryCache.invalidateQueries({ queryKey });
  }
}

function show(size: EmailTextSize): void {
  appQueryCache.setQueryData(textSizeQuery.queryKey, size);
  keepOnDevice(STORED, size);
}
