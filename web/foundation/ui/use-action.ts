import { useMutation } from '@tanstack/react-query';
import { useCallback } from 'react';
import { ApiError, isOthersTurn } from '../api.ts';
import { noteRefused } from '../query-cache.ts';
import { translate } from '../words.ts';
import { UserError } from './errors.ts';
import { useToast } from './toasts.tsx';

/** For what has no place of its own for an error: a toast tells why it did not work. */
export function useFailureToast(): (error: unknown) => void {
  const toast = useToast();
  return useCallback(
    (error) => {
      // The page turns to whoever is at work by now, and tells it there.
      if (isOthersTurn(error)) {
        noteRefused();
        return;
      }
      const isWritten = error instanceof ApiError || error instanceof UserError;
      toast(isWritten ? error.message : translate('That did not work. Try again.'), 'error');
    },
    [toast],
  );
}

/** What a button or a menu asks of the server. `then` runs once it is done. */
export function useAction<Input = void, Answer = void>(
  send: (input: Input) => Promise<Answer>,
  then?: (answer: Answer, input: Input) => unknown,
) {
  return useMutation({
    mutationFn: send,
    onSuccess: (answer, input) => then?.(answer, input),
    onError: useFailureToast(),
  });
}
