/*
 * Shows and changes how new tickets are shared out, along with two settings for outgoing mail.
 * Each control shows the value chosen here if there is one, and the saved setting otherwise; a
 * change is passed on at once, without a save button. People who may not manage see the controls
 * disabled, while the parts for mailbox assignments and waiting tickets are left out for them.
 */
import { REPLY_HOLD_CHOICES } from '#shared/vocabulary/vavado-settings.ts';
import controls from '#web/foundation/look/controls.module.css';
import panel from '#web/foundation/look/panel.module.css';
import { usePeople, useVavadoSettings } from '#web/foundation/queries.ts';
import fields from '#web/foundation/ui/fields.module.css';
import { Select } from '#web/foundation/ui/fields.tsx';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { PeopleTicks } from '#web/foundation/ui/people-ticks.tsx';
import { useSettingsChange } from '#web/foundation/use-settings-change.ts';
import { translate } from '#web/foundation/words.ts';
import { MailboxAssignments } from './mailbox-assignments.tsx';
import style from './sorting.module.css';
import { WaitingTickets } from './waiting-tickets.tsx';

/** What a card of the page is given: whether the person may change anything. */
export type CardProps = { manages: boolean };

export function SharingCard({ manages }: CardProps) {
  const { data: settings, error } = useVavadoSettings();
  const { data: people } = usePeople();
  // `chosen` holds just the settings changed here. It is laid over the saved ones with `??` and
  // not `||`, because false and 0 are values of their own: unticking the ticket number must not
  // fall back to a saved true.
  const { chosen, change, error: refused } = useSettingsChange();
  // An error replaces the card just when there are no settings to show. If they were loaded
  // before, the form stays.
  if (!settings && error) return <ErrorNotice error={error} />;
  if (!settings || !people) return <SkeletonRows rows={3} />;
  const isShared = (chosen.assignment ?? settings.assignment) === 'share_evenly';
  // An empty choice stays empty: unticking the last person gives `[]`, which does not bring the
  // saved team back. The hint about nobody being ticked depends on this.
  const team = chosen.teamMembershipIds ?? settings.team.map(({ membershipId }) => membershipId);
  // Zero means that the wait is off on this server. The select is then disabled and gets an extra
  // option for 0, so that its value has a match.
  const hold = chosen.replyHoldSeconds ?? settings.replyHoldSeconds;
  // Waiting tickets are told that sharing is on just when someone is ticked as well, since an
  // empty team has nobody to give them to. The hint calls the wait a default when it is not off,
  // no choice is saved and none was made here.
  return (
    <section tabIndex={-1} className={panel.panel} aria-labelledby="sharing-new-tickets">
      <div className={panel.form}>
        <h2 id="sharing-new-tickets">{translate('Sharing new tickets')}</h2>
        <ErrorNotice error={refused} />
        <label className={controls.choice}>
          <input
            type="checkbox"
            disabled={!manages}
            checked={isShared}
            onChange={({ target }) => change({ assignment: target.checked ? 'share_evenly' : 'none' })}
          />
          <span>
            {translate(
              'Share new tickets evenly. Each one goes to whoever below has the fewest open tickets, unless a rule already gave it to someone.',
            )}
          </span>
        </label>
        {isShared && (
          <div className={fields.field}>
            <PeopleTicks
              legend={translate('Who takes new tickets')}
              people={people.filter(({ worksWithTickets }) => worksWithTickets)}
              ticked={team}
              disabled={!manages}
              onChange={(teamMembershipIds) => change({ teamMembershipIds })}
            />
            {team.length === 0 && (
              <p className={fields.hint}>
                {translate('Nobody is ticked, so new tickets wait for someone to take them.')}
              </p>
            )}
          </div>
        )}
        {manages && <MailboxAssignments people={people} />}
        {manages && <WaitingTickets isShared={isShared && team.length > 0} />}
        <div className={style.part}>
          <label className={controls.choice}>
            <input
              type="checkbox"
              disabled={!manages}
              checked={chosen.numberInSubject ?? settings.numberInSubject}
              onChange={({ target }) => change({ numberInSubject: target.checked })}
            />
            <span>
              {translate(
                'Put the ticket number in reply subjects, like “[#1042]”. It keeps conversations together in every mail app.',
              )}
            </span>
          </label>
          <Select
            label={translate('Undo wait before an email goes')}
            hint={holdHint(hold !== 0 && !settings.replyHoldChosen && !chosen.replyHoldSeconds)}
            disabled={!manages || hold === 0}
            value={hold}
            onChange={({ target }) => {
              // The select gives text, so the choices are compared as text: “30” finds the number
              // 30 if it is offered. Looking it up also keeps the type of the choice, which a
              // plain conversion to a number would lose. Text that matches no choice changes
              // nothing.
              const seconds = REPLY_HOLD_CHOICES.find((choice) => String(choice) === target.value);
              if (seconds) change({ replyHoldSeconds: seconds });
            }}
          >
            {hold === 0 && <option value={0}>{translate('Off on this server')}</option>}
            {REPLY_HOLD_CHOICES.map((seconds) => (
              <option key={seconds} value={seconds}>
                {durationText(seconds)}
              </option>
            ))}
          </Select>
        </div>
      </div>
    </section>
  );
}

function holdHint(isDefault: boolean): string {
  const hint = translate(
    'Every reply, new email and recall follow-up waits this long before it is sent, so anyone who can reply can still press Undo. It is sent even if the app is closed.',
  );
  return isDefault ? `${hint} ${translate('This is the default.')}` : hint;
}

/**
 * Gives “30 seconds” for 30, “1 minute” for 60 and “2 minutes” for 120. The division is not
 * rounded, so 90 would read “1.5 minutes”; choices above a minute should be whole minutes.
 */
function durationText(seconds: number): string {
  if (seconds < 60) return translate('{n} seconds', { n: seconds });
  return seconds === 60 ? translate('1 minute') : translate('{n} minutes', { n: seconds / 60 });
}
