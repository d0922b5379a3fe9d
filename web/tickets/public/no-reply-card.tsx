/*
 * Tells why no reply is needed and offers two ways on: mark the ticket done, or have a reply
 * written after all. Each is a mutation of its own, and while one runs the other's button is
 * disabled, so they cannot be started side by side. They share one error notice, where a failed
 * marking comes before a failed draft.
 */
import { useMutation } from '@tanstack/react-query';
import type { TicketDraft } from '#shared/records/messages.ts';
import type { Ticket } from '#shared/records/tickets.ts';
import { useTicketHelp } from '#web/ai/public/ticket-help.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { applyTicket, changeTicket, refreshTicket } from '../queries.ts';
import style from './no-reply-card.module.css';

/** Halvo Qimo found that the customer expects no answer. */
export function NoReplyCard({ ticket, draft }: { ticket: Ticket; draft: TicketDraft }) {
  const toast = useToast();
  const marking = useMutation({
    mutationFn: () => changeTicket(ticket.id, { status: 'done' }),
    // The changed ticket is applied before the toast, so the message does not run ahead of the
    // page.
    onSuccess: async (done) => {
      await applyTicket(done);
      toast(translate('Marked done'));
    },
    // After a failure the ticket is read again, as the copy on the page may no longer match the
    // server's.
    onError: () => refreshTicket(ticket.id),
  });
  // The callback is the notice for a finished draft; the request itself starts with the second
  // button, with replyAnyway set.
  const writing = useTicketHelp(ticket.id, () =>
    toast(translate('Draft ready below the email. Check it before sending.')),
  );
  return (
    <Notice kind="info">
      <div className={style.card}>
        <p>{translate('No reply needed: {text}', { text: draft.text })}</p>
        <ErrorNotice error={marking.error ?? writing.error} />
        <div className={style.buttons}>
          <Button
            variant="secondary"
            size="sm"
            disabled={writing.isPending}
            busy={marking.isPending}
            onClick={() => marking.mutate()}
          >
            {translate('Mark done')}
          </Button>
          <Button
            variant="ghost"
            size="sm"
            disabled={marking.isPending}
            busy={writing.isPending}
            onClick={() => writing.mutate({ task: 'draft_reply', replyAnyway: true })}
          >
            {translate('Write a reply anyway')}
          </Button>
        </div>
      </div>
    </Notice>
  );
}
