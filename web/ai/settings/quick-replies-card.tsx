/*
 * Sets quick replies on two levels: a switch for the team, and below it each person's own choices.
 * The team's value comes with the assistant's status, while the personal ones have a query of
 * their own. Own choices appear once the team's switch is on and the preferences are loaded; the
 * report needs the switch and the right to manage. Each tick box hands back the promise of its
 * save, which lets `Tick` hold the wanted value until the save is over.
 */
import { useMutation } from '@tanstack/react-query';
import { useState } from 'react';
import type { QuickReplyPrefs } from '#shared/records/quick-replies.ts';
import { classes } from '#web/foundation/look/classes.ts';
import controls from '#web/foundation/look/controls.module.css';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { ConfirmDialog } from '#web/foundation/ui/dialogs.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import {
  changeQuickReplyPrefs,
  forgetUsualReplies,
  refreshQuickReplies,
  useQuickReplyPrefs,
} from '../public/queries.ts';
import type { QimoCardProps } from './on-off-card.tsx';
import { QuickReplyReport } from './quick-reply-report.tsx';
import style from './settings.module.css';
import { stateWord } from './state-word.ts';
import { Tick } from './tick.tsx';
import { useSwitch } from './use-switch.ts';

/** The suggestions above an empty box: the team's switch, and what the person wants of them. */
export function QuickRepliesCard({ status: { quickReplies }, manages }: QimoCardProps) {
  const { data: prefs } = useQuickReplyPrefs();
  // Words the toast from the returned status. The same mutation also feeds the error notice and
  // the busy state of the tick box.
  const switching = useSwitch((now) =>
    now.quickReplies ? translate('Quick replies are on') : translate('Quick replies are off'),
  );
  // The refresh is chained to the save, so the box stays busy until both are done. If the save
  // fails, `refreshQuickReplies` is not called; `Tick` swallows the rejection and
  // `switching.error` tells the reason.
  return (
    <section className={classes(panel.panel, panel.form)}>
      <h2>{translate('Quick replies')}</h2>
      <p>
        {translate(
          'Up to three suggestions above the box when someone writes to you: your own usual replies in team chat, and your team’s saved replies that match a customer’s email or chat. Tap one to put it in the box, change it if you like, and send. Nothing is ever sent by itself, and suggestions never contain rude words.',
        )}
      </p>
      <ErrorNotice error={switching.error} />
      {manages ? (
        <div className={controls.choices}>
          <Tick
            checked={quickReplies}
            busy={switching.isPending}
            hint={translate('Each person can still turn them off for themselves below.')}
            onChange={(next) => switching.mutateAsync({ quickReplies: next }).then(refreshQuickReplies)}
          >
            {translate('Quick replies for the team')}
          </Tick>
        </div>
      ) : (
        <p className={text.muted}>
          {translate('Quick replies are {state} for the team. An Owner or Administrator can change this.', {
            state: stateWord(quickReplies),
          })}
        </p>
      )}
      {quickReplies && prefs && <OwnChoices prefs={prefs} />}
      {quickReplies && manages && <QuickReplyReport />}
    </section>
  );
}

/**
 * `strip` is a boolean, but `usual` is compared with 'yes': a different value shows as an empty
 * box, and ticking or clearing it writes 'yes' or 'no'.
 */
function OwnChoices({ prefs: { strip, usual } }: { prefs: QuickReplyPrefs }) {
  const toast = useToast();
  const [isAsking, setAsking] = useState(false);
  // Serves both boxes. Each call sends one key, so a change to one choice does not carry an older
  // value of the other.
  const changing = useMutation({ mutationFn: changeQuickReplyPrefs });
  // Unlike the preference changes this one asks first, and its error is shown inside the dialog.
  const forgetting = useMutation({
    mutationFn: forgetUsualReplies,
    onSuccess: () => {
      // Closes on success alone. After a failure the dialog stays open with the error in it, ready
      // for another try.
      setAsking(false);
      toast(translate('Your replies are forgotten'));
    },
  });
  // Either request locks both boxes, so a preference cannot be changed while the replies are being
  // forgotten. `Tick` ignores clicks while busy but keeps the keyboard focus.
  const isBusy = changing.isPending || forgetting.isPending;
  // Turning `strip` off disables the second box without clearing it, so the earlier choice is
  // there when the strip comes back. The button to forget depends on `usual` alone and can
  // therefore be used with the strip hidden.
  return (
    <>
      <div className={controls.choices}>
        <Tick checked={strip} busy={isBusy} onChange={(next) => changing.mutateAsync({ strip: next })}>
          {translate('Show quick replies above my typing box')}
        </Tick>
        <Tick
          checked={usual === 'yes'}
          busy={isBusy}
          disabled={!strip}
          hint={translate(
            'Halvo Varno counts the short replies you send often in team chat, each night, with names taken out. Only you see them.',
          )}
          onChange={(next) => changing.mutateAsync({ usual: next ? 'yes' : 'no' })}
        >
          {translate('Suggest my own usual replies')}
        </Tick>
      </div>
      {usual === 'yes' && (
        <Button variant="secondary" size="sm" className={style.start} onClick={() => setAsking(true)}>
          {translate('Forget my replies')}
        </Button>
      )}
      <ErrorNotice error={changing.error} />
      <ConfirmDialog
        open={isAsking}
        title={translate('Forget your replies?')}
        text={
          <>
            <ErrorNotice error={forgetting.error} />
            <p>
              {translate(
                'What Halvo Varno counted of your usual replies is deleted, and your own replies are no longer suggested. You can say yes again later.',
              )}
            </p>
          </>
        }
        confirmLabel={translate('Forget them')}
        danger
        busy={forgetting.isPending}
        onConfirm={() => forgetting.mutate()}
        onCancel={() => setAsking(false)}
      />
    </>
  );
}
