/*
 * Lists the waiting e-mails of the person and lets each be moved, sent now or cancelled. The list
 * reads one query; each row takes its three mutations from `useScheduledEmailActions` and holds
 * only whether its dialogs are open. A finished action has the list refreshed, which is how a sent
 * or cancelled row leaves. Moving reports its failure inside its dialog, the other two in the row.
 */
import { useState } from 'react';
import { Link } from 'react-router';
import type { ScheduledEmail } from '#shared/records/emails.ts';
import { scheduledPreview } from '#web/foundation/compose/scheduled-preview.ts';
import { SendLaterDialog } from '#web/foundation/compose/send-later-dialog.tsx';
import { dueTime } from '#web/foundation/format.ts';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { ConfirmDialog } from '#web/foundation/ui/dialogs.tsx';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { translate, withCommas } from '#web/foundation/words.ts';
import { useScheduledEmails } from './queries.ts';
import style from './scheduled-emails.module.css';
import { useScheduledEmailActions } from './use-scheduled-email-actions.ts';

/** One's own e-mails that wait for the time that one chose. */
export function ScheduledEmailsList() {
  // After a failed refetch both can be set: the notice then stands above the list already read.
  // The skeleton is for when neither is there.
  const { data: emails, error } = useScheduledEmails();
  return (
    <section aria-label={translate('Scheduled emails')}>
      <p className={classes(style.note, text.muted)}>
        {translate('Emails waiting for the time you chose. Only you see this list.')}
      </p>
      <ErrorNotice error={error} />
      {!emails && !error && <SkeletonRows rows={3} />}
      {emails?.length === 0 && <p className={style.note}>{translate('Nothing scheduled.')}</p>}
      {emails && emails.length > 0 && (
        <ul className={panel.rows}>
          {emails.map((email) => (
            <ScheduledEmailRow key={email.id} email={email} />
          ))}
        </ul>
      )}
    </section>
  );
}

function ScheduledEmailRow({ email }: { email: ScheduledEmail }) {
  const { to, subject, sendAt, ticket, mailbox, kind } = email;
  // Called in the row, not in the list, so one e-mail's pending state and error do not touch the
  // others.
  const { moving, sending, cancelling } = useScheduledEmailActions(email);
  // A move closes its dialog on success only: after a failure it stays open with the error, and a
  // time can be chosen again.
  const [isMoving, setMoving] = useState(false);
  // Closes when cancelling settles, also after a failure, because the error shows in the row and
  // not in this dialog.
  const [isAsking, setAsking] = useState(false);
  const preview = scheduledPreview(email.text);
  // Sending and cancelling lock each other out, and both lock the change of time. Moving is left
  // out, since its own dialog shows it as busy.
  const isBusy = sending.isPending || cancelling.isPending;
  // `as const` keeps the two values from widening to `string`.
  const small = { variant: 'ghost', size: 'sm' } as const;
  return (
    <li className={style.email}>
      <div className={style.words}>
        <p className={text.muted}>{translate('Scheduled for {when}', { when: dueTime(sendAt) })}</p>
        <b>{withCommas(to)}</b>
        <p dir="auto">{subject}</p>
        {preview && (
          <p dir="auto" className={text.soft}>
            {preview}
          </p>
        )}
        {kind === 'reply' && ticket ? (
          <Link to={`/app/tickets/${ticket.id}`} className={text.link}>
            {translate('Reply on #{number}', { number: ticket.number })}
          </Link>
        ) : (
          <p className={text.muted}>
            {translate('New email from {mailbox}', { mailbox: mailbox?.name ?? '' })}
          </p>
        )}
      </div>
      <div className={style.actions}>
        <Button
          {...small}
          disabled={isBusy}
          onClick={() => {
            // The mutation keeps its last error until it is reset, so a dialog opened again would
            // start with the old failure.
            moving.reset();
            setMoving(true);
          }}
        >
          {translate('Change time')}
        </Button>
        <Button {...small} disabled={isBusy} busy={sending.isPending} onClick={() => sending.mutate()}>
          {translate('Send now')}
        </Button>
        <Button {...small} disabled={isBusy} onClick={() => setAsking(true)}>
          {translate('Cancel')}
        </Button>
      </div>
      <ErrorNotice error={sending.error ?? cancelling.error} />
      <SendLaterDialog
        open={isMoving}
        title={translate('Change time')}
        at={sendAt}
        confirmLabel={translate('Save')}
        busy={moving.isPending}
        error={moving.error}
        onClose={() => setMoving(false)}
        onChoose={(time) => moving.mutate(time, { onSuccess: () => setMoving(false) })}
      />
      <ConfirmDialog
        open={isAsking}
        title={translate('Cancel this scheduled email?')}
        text={translate('It will not be sent.')}
        confirmLabel={translate("Don't send it")}
        danger
        busy={cancelling.isPending}
        onConfirm={() => cancelling.mutate(undefined, { onSettled: () => setAsking(false) })}
        onCancel={() => setAsking(false)}
      />
    </li>
  );
}
