import { useMutation } from '@tanstack/react-query';
import { inboxWhoseQuery } from '#web/foundation/queries.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { useFailureToast } from '#web/foundation/ui/use-action.ts';
import { saveInboxWhose } from '../queries.ts';

const { queryKey } = inboxWhoseQuery;

/** Keeps whose tickets the person wants to see. The list follows at once, and turns back when that fails. */
export function useSaveWhose() {
  const tellFailure = useFailureToast();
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
      // Without an answer it may have been saved all the same.
      void appQueryCache.invalidateQueries({ queryKey });
      tellFailure(error);
    },
  });
}
