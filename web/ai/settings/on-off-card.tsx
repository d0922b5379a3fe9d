/*
 * Draws two switches: one turns the assistant on or off for the whole team, the other allows it
 * for the person looking. Both take what they show from the `status` passed in and keep no copy of
 * it; while a request runs they show the value asked for, then fall back to the status. Switching
 * the team off goes through a confirmation first, switching it on does not. Requests go through
 * `queries.ts`, where each answer is a whole new status.
 */
import { useMutation } from '@tanstack/react-query';
import { Sparkles } from 'lucide-react';
import { useState } from 'react';
import type { QimoStatus } from '#shared/records/qimo.ts';
import { inEnglish } from '#shared/words.ts';
import { formatDateTime } from '#web/foundation/format.ts';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { ConfirmDialog } from '#web/foundation/ui/dialogs.tsx';
import { Switch } from '#web/foundation/ui/fields.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate, translateSaid } from '#web/foundation/words.ts';
import { QimoConsentText } from '../qimo-consent-dialog.tsx';
import { allowForMe } from './queries.ts';
import style from './settings.module.css';
import { useSwitch } from './use-switch.ts';

const small = classes(text.small, text.muted);

/**
 * Shared by the cards on the settings page. `manages` decides whether a card offers the team's
 * controls or merely tells their state; it says nothing about the person's own choices.
 */
export type QimoCardProps = { status: QimoStatus; manages: boolean };

/** Whether the team has it at all. */
export function QimoOnOffCard({ status, manages }: QimoCardProps) {
  const { enabled, available, problem, enabledAt, enabledBy } = status;
  // Concerns the question before switching off. The switch itself is controlled by `enabled`, so
  // cancelling has nothing to undo.
  const [isAsking, setAsking] = useState(false);
  // The toast is worded from the status that came back, not from what was asked, so it tells what
  // the server holds now.
  const switching = useSwitch((now) =>
    now.enabled ? translate('Halvo Qimo is on') : translate('Halvo Qimo is off'),
  );
  // Closes the dialog on failure as well as on success, because the error is shown on the card and
  // not inside the dialog. Switching on takes the same path, where closing a dialog that is not
  // open changes nothing. `isAsking` stays true until the request is over, which keeps the dialog
  // there in its busy state.
  const turn = (next: boolean) => switching.mutate({ enabled: next }, { onSettled: () => setAsking(false) });
  const state = enabled ? inEnglish('On') : inEnglish('Off');
  // Stays empty when there is no switch-on time, and the "Switched on" line is then left out
  // altogether.
  const when = enabledAt && formatDateTime(enabledAt);
  // A switch needs both the right to manage and an available assistant; otherwise a badge tells
  // the state. While a request runs the switch moves ahead of the word beside it: after
  // `turn(false)` it already shows off, but the word stays "On" until a new status arrives. If the
  // request fails, the switch goes back to `enabled` by itself. A problem is told just while the
  // assistant is on.
  return (
    <section className={classes(panel.panel, panel.form)} aria-label={inEnglish('Halvo Qimo')}>
      <header className={panel.title}>
        <Sparkles />
        <h2>{inEnglish('Halvo Qimo')}</h2>
        {manages && available ? (
          <label>
            {state}
            <Switch
              checked={switching.isPending ? switching.variables.enabled === true : enabled}
              aria-label={inEnglish('Halvo Qimo')}
              disabled={switching.isPending}
              onChange={() => {
                // Asks first when it is on. At this point nothing has been sent, and the switch
                // keeps showing on behind the dialog.
                if (enabled) setAsking(true);
                else turn(true);
              }}
            />
          </label>
        ) : (
          <Badge dot tone={enabled ? 'good' : 'sky'}>
            {state}
          </Badge>
        )}
      </header>
      <ul className={style.features}>
        <li>
          <b>{translate('Reply drafts.')}</b>{' '}
          {translate(
            'A careful first draft for any ticket, ready for you to check, change and send. Nothing is ever sent without you.',
          )}
        </li>
        <li>
          <b>{translate('Summaries and sorting.')}</b>{' '}
          {translate(
            'The gist of a long conversation in a few lines, and a suggested category and priority.',
          )}
        </li>
        <li>
          <b>{translate('Set up by saying what you want.')}</b>{' '}
          {translate(
            'Tell it how your inbox works; it suggests categories, sorting rules, saved replies and more.',
          )}
        </li>
        <li>
          <b>{translate('Drafts waiting for you.')}</b>{' '}
          {translate('If you like, new customer emails get a draft as they arrive.')}
        </li>
      </ul>
      {!available && (
        <Notice kind="info">{translate('Halvo Qimo is not available on this Halvo Varno yet.')}</Notice>
      )}
      {enabled && problem && <Notice kind="error">{translateSaid(problem)}</Notice>}
      <ErrorNotice error={switching.error} />
      <div className={style.notes}>
        {enabled && when && (
          <p className={small}>
            {enabledBy
              ? translate('Switched on {when} by {name}.', { when, name: enabledBy })
              : translate('Switched on {when}.', { when })}
          </p>
        )}
        {!manages && (
          <p className={small}>{translate('An Owner or Administrator can switch Halvo Qimo on or off.')}</p>
        )}
        <p className={small}>
          {translate(
            'Halvo Qimo reads a ticket’s email conversation only when someone asks it to, or for automatic drafts, without email addresses and never your team discussion. For setting up, it sees only the names of your categories, rules, saved replies and mailboxes.',
          )}
        </p>
        <p className={small}>
          {translate(
            'Halvo Qimo uses third-party AI providers: what it works on is sent to them. Switching it on allows it for you and for automatic drafts; everyone else is asked before it works for them.',
          )}
        </p>
      </div>
      <ConfirmDialog
        open={isAsking}
        title={translate('Switch Halvo Qimo off?')}
        text={translate(
          'Drafts already written stay on their tickets for you to send or drop, and everything a setup added stays. Halvo Qimo stops helping until it is switched on again.',
        )}
        confirmLabel={translate('Switch off')}
        danger
        busy={switching.isPending}
        onConfirm={() => turn(false)}
        onCancel={() => setAsking(false)}
      />
    </section>
  );
}

/** Whether it may work for the person who looks. */
export function QimoConsentCard({ status: { consented } }: Pick<QimoCardProps, 'status'>) {
  const toast = useToast();
  // One mutation serves both directions, with the wanted value as its variable. There is no
  // confirmation here: withdrawing takes effect with a single click.
  const allowing = useMutation({
    mutationFn: allowForMe,
    // Reads `consented` from the returned status, so the words match the answer even if it differs
    // from the click.
    onSuccess: (now) =>
      toast(
        now.consented
          ? translate('Halvo Qimo is allowed for you')
          : translate('Halvo Qimo no longer works for you'),
      ),
  });
  // `allowing.variables` is the boolean just asked for, shown until the request ends. With
  // `consented` true a click sends false; the switch moves at once and is locked, so a second
  // click cannot send the opposite meanwhile. After a failure it shows `consented` again, with the
  // error underneath.
  return (
    <section className={classes(panel.panel, panel.form)}>
      <header className={panel.title}>
        <h2>{translate('Halvo Qimo for you')}</h2>
        <label>
          {consented ? translate('Allowed') : translate('Not allowed')}
          <Switch
            checked={allowing.isPending ? allowing.variables : consented}
            aria-label={translate('Halvo Qimo for you')}
            disabled={allowing.isPending}
            onChange={() => allowing.mutate(!consented)}
          />
        </label>
      </header>
      <ErrorNotice error={allowing.error} />
      <div className={classes(style.notes, text.soft)}>
        <QimoConsentText />
      </div>
    </section>
  );
}
