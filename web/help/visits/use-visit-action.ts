/*
 * Wraps a request about codes or visits in a mutation that ends in a toast, good or bad. The three
 * hooks below differ only in what they send and say.
 */
import { useMutation } from '@tanstack/react-query';
import { wasRefused } from '#web/foundation/api.ts';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { cancelSupportCode, endSupportVisit, stopShowingItem } from './queries.ts';

/** Tells how it went. Where the server said no, its reason says more than that one may try again. */
function useVisitAction<Input>(
  send: (input: Input) => Promise<void>,
  done: string,
  failed: string,
  then?: (input: Input) => void,
) {
  const toast = useToast();
  return useMutation({
    mutationFn: send,
    // `then` runs before the toast and gets what was sent, such as the code's id. It is skipped on
    // failure.
    onSuccess: (_, input) => {
      then?.(input);
      toast(done);
    },
    // A refusal carries the server's own words; a lost connection, for instance, gets the general
    // ones.
    onError: (error) => toast(wasRefused(error) ? error.message : failed, 'error'),
  });
}

export const useEndSupportVisit = () =>
  useVisitAction(
    endSupportVisit,
    translate('The visit has ended.'),
    translate("The visit didn't end. Try again."),
  );

export const useCancelSupportCode = (then?: (id: string) => void) =>
  useVisitAction(
    cancelSupportCode,
    translate('Code cancelled.'),
    translate("The code didn't cancel. Try again."),
    then,
  );

/**
 * Bound to one visit, so callers pass only the id of the showing, not of the item.
 */
export const useStopShowing = (visitId: string) =>
  useVisitAction(
    (shownId: string) => stopShowingItem(visitId, shownId),
    translate('No longer shown to Halvo Support.'),
    translate("Couldn't stop showing it. Try again."),
  );
