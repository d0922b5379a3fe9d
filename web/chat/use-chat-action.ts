import { useMutation } from '@tanstack/react-query';
import { ApiError } from '#web/foundation/api.ts';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';

/** For buttons and menus, which have no place for an error: a toast tells why it did not work. */
export function useChatAction<Input = void, Answer = void>(
  send: (input: Input) => Promise<Answer>,
  then: (answer: Answer, input: Input) => void,
) {
  const toast = useToast();
  return useMutation({
    mutationFn: send,
    onSuccess: then,
    onError: (error) =>
      toast(error instanceof ApiError ? error.message : translate('That did not work. Try again.'), 'error'),
  });
}
