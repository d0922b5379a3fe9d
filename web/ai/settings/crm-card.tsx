/*
 * Offers to join the assistant of the team's CRM with this one, or says that they are already
 * joined. The status prop decides which of the two shows, and nothing shows when neither applies.
 * An owner's click opens a confirmation, and confirming it runs the mutation; other members read
 * who can do it.
 */
import { useMutation } from '@tanstack/react-query';
import { useState } from 'react';
import { inEnglish } from '#shared/words.ts';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { useMe } from '#web/foundation/me.tsx';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { ConfirmDialog } from '#web/foundation/ui/dialogs.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import type { QimoCardProps } from './on-off-card.tsx';
import { joinCrm } from './queries.ts';
import style from './settings.module.css';

/** The team's CRM may have a Halvo Qimo of its own. */
export function QimoCrmCard({ status: { linked, linkable } }: Pick<QimoCardProps, 'status'>) {
  // Without a membership this is false, so the button stays hidden. It only decides what is shown
  // here.
  const isOwner = useMe().me.membership?.role === 'owner';
  const [isAsking, setAsking] = useState(false);
  const toast = useToast();
  const joining = useMutation({
    mutationFn: joinCrm,
    onSuccess: () => toast(translate('Joined Halvo CRM’s Halvo Qimo')),
    // Closes the dialog after a failure too, because the error is shown in the card and not in the
    // dialog. Until then the dialog stays open and busy.
    onSettled: () => setAsking(false),
  });
  // Read from the status on each render and not set by the mutation, so the card changes to its
  // joined form once a newer status is passed in.
  const isJoined = linked.includes('halvo_crm');
  // A joined team keeps the card even when linkable is false. The return stands after the hooks,
  // since the status can change between renders.
  if (!isJoined && !linkable) return null;
  return (
    <section className={classes(panel.panel, panel.form)}>
      <header className={panel.title}>
        <h2>{inEnglish('Halvo CRM')}</h2>
        {isJoined && (
          <Badge dot tone="good">
            {translate('Shared with Halvo CRM')}
          </Badge>
        )}
      </header>
      {isJoined ? (
        <p>
          {translate('Your business profile and what Halvo Qimo has learned are the same in both products.')}
        </p>
      ) : (
        <>
          <p>
            {translate(
              'Your Halvo CRM has its own Halvo Qimo. Join it so both products share one business profile and one history.',
            )}
          </p>
          {isOwner ? (
            <Button variant="secondary" className={style.start} onClick={() => setAsking(true)}>
              {translate('Join with Halvo CRM’s Halvo Qimo')}
            </Button>
          ) : (
            <p className={classes(text.small, text.muted)}>{translate('An Owner can join them.')}</p>
          )}
        </>
      )}
      <ErrorNotice error={joining.error} />
      <ConfirmDialog
        open={isAsking}
        title={translate('Join with Halvo CRM’s Halvo Qimo?')}
        text={translate('Halvo CRM’s business profile will be used; your Varno setups stay in history.')}
        confirmLabel={translate('Join')}
        busy={joining.isPending}
        onConfirm={() => joining.mutate()}
        onCancel={() => setAsking(false)}
      />
    </section>
  );
}
