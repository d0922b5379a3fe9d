/*
 * Shows and edits a ticket's status, people, priority and category through a single mutation. The
 * change being saved is handed to all the controls, so a choice is visible before the server
 * answers, and they are locked until it does. A success passes the returned ticket on to the cache
 * helper; a failure reads the ticket again and shows the error on top.
 */
import { useMutation } from '@tanstack/react-query';
import type { Ticket } from '#shared/records/tickets.ts';
import type { TicketChange } from '#shared/rules/tickets.ts';
import { formatDateTime } from '#web/foundation/format.ts';
import { classes } from '#web/foundation/look/classes.ts';
import text from '#web/foundation/look/text.module.css';
import { PlainButton } from '#web/foundation/ui/button.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { applyTicket, changeTicket, refreshTicket } from '../queries.ts';
import { CategorySelect, PrioritySelect, StatusButtons } from './choices.tsx';
import { handOverReasonText } from './hand-over-reasons.ts';
import { AssigneeSelect, WaitingOnSelect } from './people-choices.tsx';
import style from './status-panel.module.css';

/** Where a ticket stands, who has it and how it is filed. Each choice is saved at once. */
export function TicketStatusPanel({ ticket }: { ticket: Ticket }) {
  const { id, status, internal, lead, can } = ticket;
  // One mutation for the whole panel, so one save runs at a time and one place shows its error.
  const { mutate, variables, isPending, error } = useMutation({
    mutationFn: (change: TicketChange) => changeTicket(id, change),
    onSuccess: applyTicket,
    // React Query waits for a promise returned here before it leaves the pending state, so the
    // failed choice is not swapped for old data halfway through the reading.
    onError: () => refreshTicket(id),
  });
  // `variables` outlives the request, so it counts only while pending. Otherwise the last choice
  // would go on covering the ticket's real value, even after an error or a later change by
  // somebody else.
  const choice = {
    ticket,
    saving: isPending ? variables : {},
    isSaving: isPending,
    choose: (change: TicketChange) => mutate(change),
  };
  // The section takes focus from code, not by Tab: the button for taking a ticket looks for it by
  // its `tabindex` before it vanishes. The select for whom the ticket waits on follows the status
  // being saved, so it appears as soon as "Waiting" is pressed.
  return (
    <section
      tabIndex={-1}
      className={style.panel}
      aria-label={translate('Status, person and priority')}
      aria-busy={isPending || undefined}
    >
      <ErrorNotice error={error} />
      <StatusButtons {...choice} />
      <div className={style.choices}>
        {(choice.saving.status ?? status) === 'waiting' && <WaitingOnSelect {...choice} />}
        <AssigneeSelect {...choice} />
        <PrioritySelect {...choice} />
        <CategorySelect {...choice} />
      </div>
      {can.discuss && !internal && (
        <PlainButton
          className={classes(text.link, text.small, style.spam)}
          disabled={isPending}
          // Pressed twice, it would take back what it has just done.
          onClick={({ detail }) =>
            detail < 2 && choice.choose({ status: status === 'spam' ? 'needs_reply' : 'spam' })
          }
        >
          {status === 'spam' ? translate('Not spam') : translate('Mark as spam')}
        </PlainButton>
      )}
      {lead && (
        <p className={classes(text.small, text.soft)}>
          {translate('Halvo Qimo passed this chat to the team: {reason}', {
            reason: handOverReasonText(lead.reason),
          })}
          {translate(', ')}
          {formatDateTime(lead.at)}.
        </p>
      )}
    </section>
  );
}
