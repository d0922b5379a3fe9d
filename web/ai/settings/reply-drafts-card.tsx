/*
 * Explains drafts on request and lets those who manage switch the automatic ones; others read the
 * state in a sentence. The switch, its limit for a day and today's count come from the one
 * `status`, so the card loads nothing itself. A change goes through `useSwitch`, whose error is
 * shown above the choices.
 */
import { formatNumber } from '#web/foundation/format.ts';
import { classes } from '#web/foundation/look/classes.ts';
import controls from '#web/foundation/look/controls.module.css';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { translate, translateSaid } from '#web/foundation/words.ts';
import type { QimoCardProps } from './on-off-card.tsx';
import { stateWord } from './state-word.ts';
import { Tick } from './tick.tsx';
import { useSwitch } from './use-switch.ts';

/** Drafts that somebody asks for, and those that come by themselves. */
export function ReplyDraftsCard({ status, manages }: QimoCardProps) {
  // `autoDraftsPaused` is both flag and message: when filled, it is the reason shown to people.
  // `draftsToday` may be 0, which gets a sentence of its own.
  const { autoDrafts, autoDraftsPaused, draftsPerDay, draftsToday } = status;
  const switching = useSwitch((now) =>
    now.autoDrafts ? translate('Automatic drafts are on') : translate('Automatic drafts are off'),
  );
  // `Tick` needs a promise to wait on, so `mutateAsync` is used: `mutate` returns nothing, and
  // calling `catch` on that would throw. The last part depends on the switch: off shows nothing,
  // on and paused shows the reason in place of the count, and otherwise today's number is told.
  return (
    <section className={classes(panel.panel, panel.form)}>
      <h2>{translate('Reply drafts')}</h2>
      <p>
        {translate(
          'On any ticket, people who answer customers can ask Halvo Qimo for a summary, a sorting suggestion or a reply draft. A draft is only a suggestion: someone reads it, changes it if needed, and sends or drops it.',
        )}
      </p>
      <ErrorNotice error={switching.error} />
      {manages ? (
        <div className={controls.choices}>
          <Tick
            checked={autoDrafts}
            busy={switching.isPending}
            hint={translate(
              'Each customer email that needs an answer gets a draft waiting on its ticket, ready to check. Not for automatic mail, and never over a draft someone is writing. At most {count} a day.',
              { count: formatNumber(draftsPerDay) },
            )}
            onChange={(next) => switching.mutateAsync({ autoDrafts: next })}
          >
            {translate('Draft replies automatically')}
          </Tick>
        </div>
      ) : (
        <p className={text.muted}>
          {translate('Automatic drafts are {state}. An Owner or Administrator can change this.', {
            state: stateWord(autoDrafts),
          })}
        </p>
      )}
      {autoDrafts &&
        (autoDraftsPaused ? (
          <Notice kind="warn">{translateSaid(autoDraftsPaused)}</Notice>
        ) : (
          <p className={classes(text.small, text.muted)}>
            {draftsToday === 0
              ? translate('No drafts written automatically today yet.')
              : translate('{count} written automatically today.', { count: formatNumber(draftsToday) })}
          </p>
        ))}
    </section>
  );
}
