/** What an organization can do without. Each change is saved at once. */
import { useId } from 'react';
import type { VavadoSettings } from '#shared/records/settings.ts';
import { recessMinuteChoices } from '#shared/vocabulary/games.ts';
import panel from '#web/foundation/look/panel.module.css';
import { useMe } from '#web/foundation/me.tsx';
import { useVavadoSettings } from '#web/foundation/queries.ts';
import { Select, Switch } from '#web/foundation/ui/fields.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useSettingsChange } from '#web/foundation/use-settings-change.ts';
import { translate } from '#web/foundation/words.ts';
import style from './organization.module.css';

/** Nothing for those who are not in charge, and until the settings are there. */
function useSwitches() {
  // Somebody without a membership has no role here, which counts as not being in charge.
  const role = useMe().me.membership?.role;
  const { data } = useVavadoSettings();
  // What is in chosen is laid over the settings that were read, so it wins wherever both have a
  // value.
  const { chosen, change, error, isPending } = useSettingsChange();
  // Decides on what is shown. For any other role settings stays undefined, and both sections below
  // then render nothing.
  const isInCharge = role === 'owner' || role === 'admin';
  // The merge is shallow, key by key: with recessGames false in data and true in chosen, the
  // switch shows on and the other settings keep the values that were read. While data is missing
  // there is no half-filled object, even if something was chosen.
  return {
    settings: isInCharge && data ? ({ ...data, ...chosen } as VavadoSettings) : undefined,
    error,
    isPending,
    change,
  };
}

/**
 * Shows the switches for games and breathing, and the daily limit while games are on. Each control
 * sends just its own key, so turning games off does not send a new limit along with it.
 */
export function RecessSwitches() {
  const { settings, change, error, isPending } = useSwitches();
  // The hooks have all run inside useSwitches by now, so leaving here keeps their order the same
  // from render to render.
  if (!settings) return null;
  // A limit of null means no limit. The select can hold text alone, so null becomes the empty
  // option, and on the way back Number('') is 0, which || turns into null; “30” becomes 30. The
  // limit in force is added to the choices: if they were 15 and 30, a stored 20 would give 15, 20,
  // 30. Without it the select would have no option that matches its value.
  const { recessGames, recessBreathe, recessDailyMinutes } = settings;
  return (
    <section className={panel.panel}>
      <header className={panel.head}>
        <h2>{translate('Recess')}</h2>
      </header>
      <div className={panel.rows}>
        <div>
          <SwitchRow
            title={translate('Games in chat')}
            hint={translate(
              'Quick games on a card in a channel or direct message, with an vavado scoreboard.',
            )}
            checked={recessGames}
            disabled={isPending}
            onChange={(isOn) => change({ recessGames: isOn })}
          />
          {recessGames && (
            <div className={style.minutes}>
              <Select
                label={translate('Daily time for each person')}
                hint={translate(
                  'Counts the time each person spends on Recess games. When it is used up they cannot start or join a new game until tomorrow, but can finish one already under way. Breathe is not counted.',
                )}
                value={recessDailyMinutes ?? ''}
                disabled={isPending}
                onChange={({ target }) => change({ recessDailyMinutes: Number(target.value) || null })}
              >
                <option value="">{translate('No limit')}</option>
                {minuteChoices(recessDailyMinutes).map((n) => (
                  <option key={n} value={n}>
                    {translate('{n} minutes a day', { n })}
                  </option>
                ))}
              </Select>
            </div>
          )}
        </div>
        <SwitchRow
          title={translate('Breathe')}
          hint={translate('A guided breathing exercise anyone can open from the menu or /recess.')}
          checked={recessBreathe}
          disabled={isPending}
          onChange={(isOn) => change({ recessBreathe: isOn })}
        />
      </div>
      <ErrorNotice error={error} />
    </section>
  );
}

/** With the one that is in force, which may come from elsewhere. */
const minuteChoices = (current: number | null): number[] =>
  [...new Set([...recessMinuteChoices, ...(current === null ? [] : [current])])].toSorted(
    (one, other) => one - other,
  );

/**
 * Works as RecessSwitches does, with a useSwitches call of its own, and sends the one key lumra.
 */
export function BoardsSwitch() {
  const { settings, change, error, isPending } = useSwitches();
  // Hides the error notice together with the switch, so nothing of this section is seen before the
  // settings are there.
  if (!settings) return null;
  return (
    <section className={panel.panel}>
      <header className={panel.head}>
        <h2>{translate('Lumra')}</h2>
      </header>
      <div className={panel.rows}>
        <SwitchRow
          title={translate('Lumra boards')}
          hint={translate(
            'Live boards for meetings, planning, reviews and classes, with visitors who join by link or code.',
          )}
          checked={settings.lumra}
          disabled={isPending}
          onChange={(isOn) => change({ lumra: isOn })}
        />
      </div>
      <ErrorNotice error={error} />
    </section>
  );
}

/**
 * The caller owns the state: checked is what the settings say, and the row does not remember a
 * click by itself. onChange is given the new position and not the event, ready to be put under a
 * settings key.
 */
type SwitchRowProps = {
  title: string;
  hint: string;
  checked: boolean;
  disabled: boolean;
  onChange: (isOn: boolean) => void;
};

/**
 * The whole row is a label, so a click on the title or the hint turns the switch as well. The
 * label would also give the switch its name, made of title, hint and state together;
 * aria-labelledby narrows that to the title, and the hint follows as the description.
 */
function SwitchRow({ title, hint, checked, disabled, onChange }: SwitchRowProps) {
  // Several rows stand on one page, so the ids that tie title and hint to their switch have to
  // differ from row to row.
  const id = useId();
  return (
    <label className={panel.row}>
      <span className={panel.text}>
        <span id={id}>{title}</span>
        <small id={`${id}-hint`}>{hint}</small>
      </span>
      <span className={style.state}>{checked ? translate('On') : translate('Off')}</span>
      <Switch
        aria-labelledby={id}
        aria-describedby={`${id}-hint`}
        checked={checked}
        disabled={disabled}
        onChange={({ target }) => onChange(target.checked)}
      />
    </label>
  );
}
