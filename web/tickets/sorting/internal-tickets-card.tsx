/*
 * Lets those who manage the settings decide who may make internal tickets: everyone who works with
 * tickets, or a chosen few. There is no save button, as each click on a radio or a tick sends its
 * change straight away. What useSettingsChange reports as chosen is shown ahead of the stored
 * settings. The list of people appears only while the choice is "chosen".
 */
import { INTERNAL_TICKETS_CHOICES } from '#shared/vocabulary/vavado-settings.ts';
import controls from '#web/foundation/look/controls.module.css';
import panel from '#web/foundation/look/panel.module.css';
import { usePeople, useVavadoSettings } from '#web/foundation/queries.ts';
import fields from '#web/foundation/ui/fields.module.css';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { PeopleTicks } from '#web/foundation/ui/people-ticks.tsx';
import { useSettingsChange } from '#web/foundation/use-settings-change.ts';
import { translate } from '#web/foundation/words.ts';
import type { CardProps } from './sharing-card.tsx';

/**
 * Functions, not texts, so that translate runs when the card is drawn instead of once when the
 * module loads.
 */
const CHOICES = {
  everyone: () => translate('Everyone who works with tickets (Staff and above)'),
  chosen: () => translate('Only Owners, Administrators and the people ticked below'),
};

/** Who may make tickets that no customer wrote. */
export function InternalTicketsCard({ manages }: CardProps) {
  const { data: settings, error } = useVavadoSettings();
  const { data: people } = usePeople();
  // Renamed because two errors live here: this one is a change that failed and shows inside the
  // card, the other is a failed load.
  const { chosen, change, error: refused } = useSettingsChange();
  // Only when there is nothing to show. If settings are already there, a later failed load leaves
  // the card standing.
  if (!settings && error) return <ErrorNotice error={error} />;
  if (!settings || !people) return <SkeletonRows rows={2} />;
  // Each of the two settings falls back on its own, so changing the one leaves the other at its
  // stored value.
  const who = chosen.internalTickets ?? settings.internalTickets.who;
  // An empty list is a choice too: after the last person is unticked, [] is used and ?? does not
  // bring the stored people back.
  const allowed =
    chosen.ticketCreatorIds ?? settings.internalTickets.people.map(({ membershipId }) => membershipId);
  return (
    <section className={panel.panel} aria-labelledby="internal-tickets">
      <div className={panel.form}>
        <h2 id="internal-tickets">{translate('Internal tickets')}</h2>
        <p>
          {translate(
            '“New ticket” in the Inbox makes a ticket without an email: a bug, a call to follow up, a job for a colleague.',
          )}
        </p>
        <ErrorNotice error={refused} />
        <fieldset className={fields.field} disabled={!manages}>
          <legend>{translate('Who can create them')}</legend>
          <div className={controls.choices}>
            {INTERNAL_TICKETS_CHOICES.map((choice) => (
              <label key={choice} className={controls.choice}>
                <input
                  type="radio"
                  name="internal-tickets"
                  checked={who === choice}
                  onChange={() => change({ internalTickets: choice })}
                />
                <span>{CHOICES[choice]()}</span>
              </label>
            ))}
          </div>
        </fieldset>
        {who === 'chosen' && (
          <div className={fields.field}>
            <PeopleTicks
              legend={translate('Also allowed')}
              people={people.filter(({ guest }) => !guest)}
              ticked={allowed}
              disabled={!manages}
              onChange={(ticketCreatorIds) => change({ ticketCreatorIds })}
            />
            <p className={fields.hint}>
              {translate(
                'Owners and Administrators can always create them. People with Read only access cannot, even when ticked.',
              )}
            </p>
          </div>
        )}
      </div>
    </section>
  );
}
