/*
 * Lets somebody apply the saved housekeeping to e-mails that are already here. The button only
 * queues the work: the toast tells how many e-mails were queued, not how many are done. Whether it
 * can be pressed depends on the saved settings, so a new choice in the dialog counts only once it
 * is saved.
 */
import { useMutation } from '@tanstack/react-query';
import type { MailboxHousekeeping } from '#shared/records/mailboxes.ts';
import { formatNumber } from '#web/foundation/format.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './housekeeping-dialog.module.css';
import { tidyMailbox } from './queries.ts';

/** `saved`: what has been chosen and not saved yet does not count. */
export function AlsoApplySection({ mailboxId, saved }: { mailboxId: string; saved: MailboxHousekeeping }) {
  const toast = useToast();
  const alsoTrash = saved.serverDelete === 'trash';
  // Either setting is enough to have something to do. `leave` with `ask` disables the button and
  // shows what to choose first; `leave` with `trash` enables it, and so does `seen` with `keep`.
  const hasNothing = saved.afterIntake === 'leave' && !alsoTrash;
  const tidying = useMutation({
    mutationFn: () => tidyMailbox(mailboxId),
    // One e-mail has a sentence of its own; zero takes the plural like any larger number.
    onSuccess: ({ queued: n }) =>
      toast(
        n === 1
          ? translate('1 email queued. Halvo Varno works through it in the background.')
          : translate('{n} emails queued. Halvo Varno works through them in the background.', {
              n: formatNumber(n),
            }),
      ),
  });
  return (
    <section className={style.section}>
      <h3>{translate('Also apply to emails already in Halvo Varno')}</h3>
      <p className={style.hint}>
        {translate('Covers the last 365 days, with the settings saved here.')}{' '}
        {hasNothing && translate('Choose “Mark it as read” or “Move it” first.')}
        {alsoTrash && translate('Emails in the Deleted tab go to the server’s Trash too.')}
      </p>
      <Button
        variant="secondary"
        disabled={hasNothing}
        busy={tidying.isPending}
        onClick={() => tidying.mutate()}
      >
        {translate('Also apply to emails already in Halvo Varno')}
      </Button>
      <ErrorNotice error={tidying.error} />
    </section>
  );
}
