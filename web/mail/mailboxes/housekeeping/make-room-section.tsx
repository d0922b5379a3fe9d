/*
 * Lets someone pick an age in months and, after a confirmation, queues the mailbox's older emails
 * for the server's Trash. The chosen age is shared by the select, the dialog text and the request,
 * so what is confirmed is what is sent. The request answers with how many emails were queued, and
 * that number decides the wording of the toast.
 */
import { useMutation } from '@tanstack/react-query';
import { useState } from 'react';
import { MAKE_ROOM_BATCH, OLDER_THAN_MONTHS } from '#shared/vocabulary/mailboxes.ts';
import { formatNumber } from '#web/foundation/format.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { ConfirmDialog } from '#web/foundation/ui/dialogs.tsx';
import { Select } from '#web/foundation/ui/fields.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './housekeeping-dialog.module.css';
import { makeRoom } from './queries.ts';

export function MakeRoomSection({ mailboxId }: { mailboxId: string }) {
  const toast = useToast();
  const [months, setMonths] = useState<number>(12);
  const [isAsking, setAsking] = useState(false);
  const moving = useMutation({
    mutationFn: () => makeRoom(mailboxId, months),
    // The dialog closes on success alone. After a failure it stays open with the error inside, and
    // the age is kept for another try.
    onSuccess: ({ queued }) => {
      setAsking(false);
      toast(queuedText(queued));
    },
  });
  return (
    <section className={style.section}>
      <h3>{translate('Make room on the server')}</h3>
      <p className={style.hint}>
        {translate(
          'Moves this mailbox’s emails older than the age you pick to the server’s Trash. They stay in Halvo Varno.',
        )}
      </p>
      <Select
        label={translate('Emails older than')}
        className={style.ages}
        value={months}
        onChange={({ target }) => setMonths(Number(target.value))}
      >
        {OLDER_THAN_MONTHS.map((n) => (
          <option key={n} value={n}>
            {translate('{n} months', { n })}
          </option>
        ))}
      </Select>
      <Button
        variant="secondary"
        onClick={() => {
          // Clears the error of an earlier attempt first; otherwise the dialog would open with a
          // failure that has nothing to do with the new question.
          moving.reset();
          setAsking(true);
        }}
      >
        {translate('Move them to the server’s Trash')}
      </Button>
      {!isAsking && <ErrorNotice error={moving.error} />}
      <ConfirmDialog
        open={isAsking}
        title={translate('Move old emails to the server’s Trash?')}
        text={
          <>
            {translate(
              'Emails older than {months} months go to the mail server’s Trash. They stay in Halvo Varno. Your mail server empties its Trash on its own (Gmail after 30 days); until then they still count towards the space.',
              { months },
            )}
            <ErrorNotice error={moving.error} />
          </>
        }
        confirmLabel={translate('Move them')}
        danger
        busy={moving.isPending}
        onConfirm={() => moving.mutate()}
        onCancel={() => setAsking(false)}
      />
    </section>
  );
}

function queuedText(n: number): string {
  if (n === 1) {
    return translate(
      '1 email queued for the server’s Trash. Halvo Varno works through it in the background.',
    );
  }
  const text = translate(
    '{n} emails queued for the server’s Trash. Halvo Varno works through them in the background.',
    { n: formatNumber(n) },
  );
  // A full batch is read as a sign that more may be waiting, so the text asks for another press. A
  // smaller number means the request did not fill its batch, and the hint is left out.
  return n === MAKE_ROOM_BATCH ? `${text} ${translate('Press again for the next ones.')}` : text;
}
