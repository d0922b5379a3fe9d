/*
 * Shows what is known of the email from before the mailbox was connected, asks the server to count
 * it, and steers bringing it in. The numbers and the state come in through `older`, not from the
 * answers to the requests made here: a mutation merely starts something, and the card changes once
 * new props arrive. `BringIn` appears as soon as a count exists and derives its buttons from the
 * history state, from what is left to bring and from the free storage. Starting and stopping go
 * through a dialog, while pausing and continuing act at once.
 */
import { useMutation } from '@tanstack/react-query';
import { useState } from 'react';
import type { Mailbox, OlderMail } from '#shared/records/mailboxes.ts';
import { HISTORY_PER_MINUTE, type HistoryAction } from '#shared/vocabulary/mailboxes.ts';
import { formatNumber, formatSize } from '#web/foundation/format.ts';
import { useMe } from '#web/foundation/me.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { ConfirmDialog } from '#web/foundation/ui/dialogs.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { useStorage } from '../../queries.ts';
import style from './housekeeping-dialog.module.css';
import { OlderMailSummary, together } from './older-mail-summary.tsx';
import { changeMailHistory, measureOlderMail } from './queries.ts';

type OlderMailSectionProps = { mailbox: Pick<Mailbox, 'id'>; older: OlderMail };

/** E-mail from before the mailbox was connected: how much there is, and bringing it in. */
export function OlderMailSection({ mailbox: { id }, older }: OlderMailSectionProps) {
  const toast = useToast();
  // Success means that the counting was asked for, not that it is finished. The button is
  // therefore busy during the request and stays disabled afterwards for as long as
  // `older.measuring` holds.
  const counting = useMutation({
    mutationFn: () => measureOlderMail(id),
    onSuccess: () =>
      toast(translate('Halvo Varno is counting the older emails. The card updates in a few minutes.')),
  });
  return (
    <section className={style.section}>
      <h3>{translate('Older email')}</h3>
      <p className={style.hint}>
        {translate(
          'Email from before this mailbox was connected stays on the server: what came in, and what the vavado sent. Halvo Varno can count both, and bring them in as history: tickets already Done, with their original dates, nothing to answer. Sent emails show in the inbox’s Sent as “Sent before Halvo Varno”.',
        )}
      </p>
      <Button
        variant="secondary"
        disabled={older.measuring}
        busy={counting.isPending}
        onClick={() => counting.mutate()}
      >
        {older.count === null ? translate('Check the server') : translate('Check again')}
      </Button>
      {(older.count !== null || older.measuring || older.error) && <OlderMailSummary older={older} />}
      {older.count !== null && <BringIn mailboxId={id} older={older} />}
      <ErrorNotice error={counting.error} />
    </section>
  );
}

function BringIn({ mailboxId, older }: { mailboxId: string; older: OlderMail }) {
  const toast = useToast();
  // One value for both dialogs, so they can't be open together; undefined means neither is.
  const [asking, setAsking] = useState<'start' | 'stop'>();
  // All four actions share this mutation, and with it one error and one pending state. That is why
  // `isBusy` has to look at which action was sent, and why the error is shown in three places, of
  // which the open dialog decides the visible one.
  const changing = useMutation({
    mutationFn: (action: HistoryAction) => changeMailHistory(mailboxId, action),
    onSuccess: (_, action) => {
      // Closes the dialog that sent the action. For 'pause' and 'resume' none is open, so this
      // changes nothing. After a failure the dialog stays, with the error in it.
      setAsking(undefined);
      if (action === 'start') toast(translate('Bringing them in. The card shows the progress.'));
    },
  });
  // Resetting before opening keeps the error of an earlier action, say a failed pause, out of the
  // new dialog.
  const ask = (question: 'start' | 'stop') => {
    changing.reset();
    setAsking(question);
  };
  // `variables` holds the action last passed to `mutate`, so the spinner appears on the button
  // that was pressed and not on its neighbours.
  const isBusy = (action: HistoryAction) => changing.isPending && changing.variables === action;
  const free = useFreeBytes();
  const { state } = older.history;
  // An unknown size counts as 0 bytes, so a missing estimate does not block the start.
  const needed = together(older.storeBytes, older.sentStoreBytes) ?? 0;
  const left = leftToBring(older);
  // A new run needs three things: none under way, no counting in progress, and something left.
  // With 1,500 of 1,500 brought in, `left` is 0 and the start button goes away even though the
  // state is 'done'.
  const mayStart = ['none', 'done', 'failed'].includes(state) && !older.measuring && left > 0;
  // Null means no known limit and holds nobody back. With 5 MB needed and 3 MB free the start
  // button gives way to a warning that 2 MB more is needed.
  const lacksRoom = free !== null && needed > free;
  // The states in which a run exists that can still be stopped. They don't overlap with those in
  // `mayStart`, so "Bring them in" and "Stop" are not offered side by side.
  const isUnderway = ['running', 'paused', 'storage_full'].includes(state);
  return (
    <>
      <p className={style.hint}>
        {free !== null &&
          translate('Halvo Varno storage: {free}.', {
            free: translate('{size} free', { size: formatSize(free) }),
          })}{' '}
        {translate(
          'Bringing them in needs about {size}. About: attachments and pictures count; the words of an email do not.',
          { size: formatSize(needed) },
        )}
      </p>
      {mayStart && lacksRoom && (
        <Notice kind="warn">
          {translate('Not enough room: about {size} more is needed.', { size: formatSize(needed - free) })}
        </Notice>
      )}
      {state === 'storage_full' && (
        <Notice kind="warn">
          {translate(
            'Halvo Varno storage is full, so bringing in stopped. Add storage, then press Continue.',
          )}
        </Notice>
      )}
      <div className={style.buttons}>
        {mayStart && !lacksRoom && (
          <Button variant="secondary" onClick={() => ask('start')}>
            {translate('Bring them in')}
          </Button>
        )}
        {state === 'running' && (
          <Button variant="secondary" busy={isBusy('pause')} onClick={() => changing.mutate('pause')}>
            {translate('Pause')}
          </Button>
        )}
        {(state === 'paused' || state === 'storage_full') && (
          <Button variant="secondary" busy={isBusy('resume')} onClick={() => changing.mutate('resume')}>
            {translate('Continue')}
          </Button>
        )}
        {isUnderway && (
          <Button variant="secondary" busy={isBusy('stop')} onClick={() => ask('stop')}>
            {translate('Stop')}
          </Button>
        )}
      </div>
      {!asking && <ErrorNotice error={changing.error} />}
      <ConfirmDialog
        open={asking === 'start'}
        title={
          left === 1
            ? translate('Bring in 1 older email?')
            : translate('Bring in {n} older emails?', { n: formatNumber(left) })
        }
        text={
          <>
            {translate(
              'They arrive newest first, about {n} a minute, as tickets already Done with their original dates. Nobody is notified. You can pause or stop at any time.',
              { n: HISTORY_PER_MINUTE },
            )}
            <ErrorNotice error={changing.error} />
          </>
        }
        confirmLabel={translate('Bring them in')}
        busy={isBusy('start')}
        onConfirm={() => changing.mutate('start')}
        onCancel={() => setAsking(undefined)}
      />
      <ConfirmDialog
        open={asking === 'stop'}
        title={translate('Stop bringing in older email?')}
        text={
          <>
            {translate('What is already in Halvo Varno stays.')}
            <ErrorNotice error={changing.error} />
          </>
        }
        confirmLabel={translate('Stop')}
        danger
        busy={isBusy('stop')}
        onConfirm={() => changing.mutate('stop')}
        onCancel={() => setAsking(undefined)}
      />
    </>
  );
}

/** What an earlier time has brought in does not come again. */
function leftToBring({ count, sentCount, history: { state, done, total } }: OlderMail): number {
  // Before a first run, or while its total is unknown, the counts themselves are the answer: 1,200
  // received and 300 sent make 1,500. Later the run's own total applies: 1,500 with 40 done leaves
  // 1,460.
  return state === 'none' || total === null ? (count ?? 0) + (sentCount ?? 0) : total - done;
}

/** Null where there is no limit, and for those who may not add storage. */
function useFreeBytes(): number | null {
  const isOwner = useMe().me.membership?.role === 'owner';
  // The hook has to run on every render, so the role is passed in as an argument rather than
  // checked with an early return above it.
  const { data: storage } = useStorage(isOwner);
  // Storage that has not loaded yet also gives null, so the page shows no free space and no
  // shortage until the figures are there.
  if (!isOwner || !storage || storage.limitBytes === null) return null;
  // Usage above the limit counts as 0 free; a negative number would show up in the text and
  // inflate the shortage.
  return Math.max(0, storage.limitBytes - storage.usedBytes);
}
