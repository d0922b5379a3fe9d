import { useMutation } from '@tanstack/react-query';
import { ApiError } from '#web/foundation/api.ts';
import { inboxWhoseQuery } from '#web/foundation/queries.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { saveInboxWhose } from '../queries.ts';

const { queryKey } = inboxWhoseQuery;

/** Keeps whose tickets the person wants to see. The list follows at once, and turns back when that fails. */
export function useSaveWhose() {
  const toast = useToast();
  return useMutation({
    mutationFn: saveInboxWhose,
    onMutate: async (choice) => {
      await appQueryCache.cancelQueries({ queryKey });
      const before = appQueryCache.getQueryData(queryKey);
      appQueryCache.setQueryData(queryKey, { ...choice, people: [] });
      return before;
    },
    onError: (error, _, before) => {
      appQueryCache.setQueryData(queryKey, before);
      toast(error instanceof ApiError ? error.message : translate('That did not work. Try again.'), 'error');
    },
  });
}
