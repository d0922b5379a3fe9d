/*
 * Sends a message again on request, hands the result to applyTicket, and shows a failure above the
 * button, which stays there for another try.
 */
import { useMutation } from '@tanstack/react-query';
import { Button } from '#web/foundation/ui/button.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { applyTicket, resendMessage } from '../queries.ts';

export function ResendButton({ ticketId, messageId }: { ticketId: string; messageId: string }) {
  // While the request runs, isPending marks the button as busy.
  const { mutate, isPending, error } = useMutation({
    mutationFn: () => resendMessage(ticketId, messageId),
    onSuccess: applyTicket,
  });
  return (
    <>
      <ErrorNotice error={error} />
      <div>
        <Button variant="secondary" size="sm" busy={isPending} onClick={() => mutate()}>
          {translate('Try again')}
        </Button>
      </div>
    </>
  );
}
