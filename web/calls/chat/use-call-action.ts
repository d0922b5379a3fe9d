import { useMutation } from '@tanstack/react-query';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { loadCalls } from '../public/calls.ts';

type Calls = Awaited<ReturnType<typeof loadCalls>>;

/** What a button does that starts a call or joins one, wherever it stands. */
export function useCallAction<Input = void>(work: (calls: Calls, input: Input) => unknown) {
  const toast = useToast();
  return useMutation({
    mutationFn: async (input: Input) => {
      await work(await loadCalls(), input);
    },
    onError: () => toast(translate('The call could not be connected. Try again.'), 'error'),
  });
}
