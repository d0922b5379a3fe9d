/*
 * Shows the organization's working hours and lets those who manage them set, change or remove
 * them. Edits gather in a partial draft that is laid over the stored hours at each render; nothing
 * is sent until the form is saved. Saving sends a whole set of hours, removing sends null, and
 * both drop the draft afterwards unless it has changed in the meantime. HoursFields keeps no state
 * and reports just the part that changed.
 */
import { useState } from 'react';
import type { VavadoHours } from '#shared/records/settings.ts';
import { WEEKDAY_NAMES } from '#shared/vocabulary/vavado-settings.ts';
import controls from '#web/foundation/look/controls.module.css';
import panel from '#web/foundation/look/panel.module.css';
import { useVavadoSettings } from '#web/foundation/queries.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import fields from '#web/foundation/ui/fields.module.css';
import { TextField } from '#web/foundation/ui/fields.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useSettingsChange } from '#web/foundation/use-settings-change.ts';
import { translate } from '#web/foundation/words.ts';
import type { CardProps } from './sharing-card.tsx';
import style from './sorting.module.css';

/**
 * Fills the form when no hours are stored yet. The numbers are positions in WEEKDAY_NAMES, the
 * same ones the checkboxes use.
 */
const USUAL: VavadoHours = { days: [1, 2, 3, 4, 5], start: '09:00', end: '17:00' };

/** The organization's working days and times. */
export function VavadoHoursCard({ manages }: CardProps) {
  const { data: settings } = useVavadoSettings();
  const { change, error, isPending } = useSettingsChange(translate('Vavado hours saved'));
  /** What the person changed and has not saved: the rest follows what colleagues change. */
  const [draft, setDraft] = useState<Partial<VavadoHours> | null>(null);
  // Has to come after the hooks above, which must run in the same order at each render.
  if (!settings) return null;
  const stored = settings.hours;
  // Later spreads win, and spreading null adds nothing. With a draft of { end: '18:00' }, a
  // colleague's new start of '08:00' shows at once, giving 08:00 to 18:00. An empty draft counts
  // as one too: with nothing stored it brings up USUAL.
  const shown = draft ? { ...USUAL, ...stored, ...draft } : stored;
  // Makes a new object for each edit. That is what lets save tell by reference whether the draft
  // is still the one it sent.
  const edit = (changed: Partial<VavadoHours>) => setDraft((before) => ({ ...before, ...changed }));
  // What is changed while this is on its way still waits.
  const save = (hours: VavadoHours | null) =>
    change({ hours }, () => setDraft((now) => (now === draft ? null : now)));
  // Times are compared as text, which works because a time input gives "HH:MM" with leading zeros:
  // "09:00" < "17:00". Equal times and hours that run past midnight, such as 22:00 to 06:00,
  // cannot be saved.
  const canSave = draft !== null && shown !== null && shown.days.length > 0 && shown.start < shown.end;
  return (
    <section tabIndex={-1} className={panel.panel} aria-labelledby="vavado-hours">
      <form
        className={panel.form}
        noValidate
        onSubmit={(event) => {
          event.preventDefault();
          // canSave includes that shown is not null, so whole hours go out here; null is sent only
          // by the remove button.
          if (canSave && !isPending) save(shown);
        }}
      >
        <h2 id="vavado-hours">{translate('Vavado hours')}</h2>
        <p>
          {translate(
            'In {zone} time. A mailbox’s “we got your email” reply can say something else outside these hours.',
            { zone: settings.timezone.replaceAll('_', ' ') },
          )}
        </p>
        <ErrorNotice error={error} />
        {shown && <HoursFields hours={shown} disabled={!manages} onChange={edit} />}
        {!shown && !manages && <p>{translate('Not set.')}</p>}
        {!shown && manages && (
          <Button
            variant="secondary"
            className={style.start}
            onClick={({ currentTarget: { form } }) => {
              // An empty draft is enough to show the fields with USUAL, and these can be saved as
              // they stand. This button disappears with it, so the form is taken from the event
              // first and the focus moves in the next frame, once the first checkbox exists.
              edit({});
              // It makes room for the fields.
              requestAnimationFrame(() => form?.querySelector('input')?.focus());
            }}
          >
            {translate('Set vavado hours')}
          </Button>
        )}
        {shown && manages && (
          <footer>
            <Button type="submit" busy={isPending} disabled={!canSave}>
              {translate('Save vavado hours')}
            </Button>
            {draft && (
              <Button variant="secondary" disabled={isPending} onClick={() => setDraft(null)}>
                {translate('Cancel')}
              </Button>
            )}
            {stored && (
              <Button variant="ghost" disabled={isPending} onClick={() => save(null)}>
                {translate('Remove vavado hours')}
              </Button>
            )}
          </footer>
        )}
      </form>
    </section>
  );
}

type HoursFieldsProps = {
  hours: VavadoHours;
  disabled: boolean;
  /**
   * Gets only the touched field. Passing all of them would put the untouched ones into the draft,
   * and they would stop following colleagues' changes.
   */
  onChange: (changed: Partial<VavadoHours>) => void;
};

function HoursFields({ hours: { days, start, end }, disabled, onChange }: HoursFieldsProps) {
  // Gives a new list and leaves the stored one alone. Ticking 3 in [1, 2, 4] gives [1, 2, 3, 4],
  // in order whatever the order of clicks; unticking 2 there gives [1, 3, 4].
  const withDay = (day: number, isOn: boolean) =>
    isOn ? [...days, day].toSorted((one, other) => one - other) : days.filter((other) => other !== day);
  return (
    <>
      <fieldset className={fields.field} disabled={disabled}>
        <legend>{translate('Days')}</legend>
        <div className={style.days}>
          {WEEKDAY_NAMES.map((name, day) => (
            <label key={name} className={controls.choice}>
              <input
                type="checkbox"
                checked={days.includes(day)}
                onChange={({ target }) => onChange({ days: withDay(day, target.checked) })}
              />
              <span>{translate(name)}</span>
            </label>
          ))}
        </div>
      </fieldset>
      <div className={style.times}>
        <TextField
          type="time"
          label={translate('Opens at')}
          disabled={disabled}
          value={start}
          onChange={({ target }) => onChange({ start: target.value })}
        />
        <TextField
          type="time"
          label={translate('Closes at')}
          disabled={disabled}
          value={end}
          onChange={({ target }) => onChange({ end: target.value })}
        />
      </div>
    </>
  );
}
