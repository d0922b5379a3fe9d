/*
 * Draws one waiting message with its state and the buttons to edit, send or delete it. Sending and
 * deleting run through the actions of this row, whose errors appear below it; editing is handed to
 * the parent, which owns that dialog. The status decides what is on offer: a failed message can
 * only be deleted, and one that is being sent has its buttons disabled. Deleting asks first.
 */
import { useState } from 'react';
import { Link } from 'react-router';
import type { ScheduledMessage } from '#shared/records/chat.ts';
import { dueTime } from '#web/foundation/format.ts';
import { classes } from '#web/foundation/look/classes.ts';
import { Button, buttonLook } from '#web/foundation/ui/button.tsx';
import { ConfirmDialog } from '#web/foundation/ui/dialogs.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { translate, translateSaid } from '#web/foundation/words.ts';
import { scheduledPreviewText } from './preview.ts';
import style from './scheduled.module.css';
import { useScheduledActions } from './use-scheduled-actions.ts';

type ScheduledRowProps = {
  message: ScheduledMessage;
  onEdit: (message: ScheduledMessage) => void;
  /** Leads to its conversation. */
  hasLink?: boolean;
};

export function ScheduledRow({ message, onEdit, hasLink = false }: ScheduledRowProps) {
  const { conversationId, text, status } = message;
  // Both actions share one place for errors, where that of sending comes first. The question about
  // deleting closes whether the request succeeds or fails, so that a failure can be read in the
  // row.
  const { sendNow, remove } = useScheduledActions(message);
  const [isDeleting, setDeleting] = useState(false);
  const hasFailed = status === 'failed';
  // Covers a sending that the server reports as well as one just asked for here, before the list
  // has caught up. Without the second half, the message could be edited or sent again in between.
  const isBusy = status === 'sending' || sendNow.isPending;
  const small = { variant: 'ghost', size: 'sm' } as const;
  return (
    <li className={classes(style.row, hasFailed && style.failed)}>
      <div>
        {/* Nothing else has the words of one that failed: its writer may want to copy them. */}
        <p dir="auto">{hasFailed && text ? text : scheduledPreviewText(message)}</p>
        <small>{stateText(message)}</small>
      </div>
      <div className={style.actions}>
        {hasLink && (
          <Link to={`/app/chat/${conversationId}`} className={buttonLook(small)}>
            {translate('Open conversation')}
          </Link>
        )}
        {!hasFailed && (
          <>
            <Button {...small} disabled={isBusy} onClick={() => onEdit(message)}>
              {translate('Edit')}
            </Button>
            <Button {...small} disabled={isBusy} busy={sendNow.isPending} onClick={() => sendNow.mutate()}>
              {translate('Send now')}
            </Button>
          </>
        )}
        <Button {...small} disabled={isBusy} onClick={() => setDeleting(true)}>
          {translate('Delete')}
        </Button>
      </div>
      <ErrorNotice error={sendNow.error ?? remove.error} />
      <ConfirmDialog
        open={isDeleting}
        title={translate('Delete this scheduled message?')}
        text={translate('It will not be sent.')}
        confirmLabel={translate('Delete')}
        danger
        busy={remove.isPending}
        onConfirm={() => remove.mutate(undefined, { onSettled: () => setDeleting(false) })}
        onCancel={() => setDeleting(false)}
      />
    </li>
  );
}

/**
 * Puts the state into words for the small line under the message. A failure gives its reason,
 * passed through translateSaid, or a general one where none was recorded.
 */
function stateText({ status, failReason, sendAt }: ScheduledMessage): string {
  if (status === 'sending') return translate('Sending now…');
  if (status === 'failed') {
    return translate('Not sent: {reason}', {
      reason: failReason ? translateSaid(failReason) : translate('it could not be sent'),
    });
  }
  // What is left after sending and failed counts as waiting, so the time shown is the one it is
  // due.
  return translate('Scheduled for {when}', { when: dueTime(sendAt) });
}
