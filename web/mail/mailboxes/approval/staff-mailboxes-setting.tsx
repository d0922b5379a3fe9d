/*
 * Shows a switch and a number field for the mailboxes that staff bring, and saves both through one
 * useSettingsChange. The number lives as typed text until it is saved, while the switch saves at
 * once. Nothing shows until the settings have loaded.
 */
import { useState } from 'react';
import panel from '#web/foundation/look/panel.module.css';
import { useVavadoSettings } from '#web/foundation/queries.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { Switch, TextField } from '#web/foundation/ui/fields.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useSettingsChange } from '#web/foundation/use-settings-change.ts';
import { translate } from '#web/foundation/words.ts';
import page from '../mailboxes.module.css';

/**
 * Takes whole numbers from 1 to 20 without a leading zero: '7', '13' and '20' pass, while '0',
 * '07', '21', '2.5' and an empty field do not.
 */
const isAllowed = (text: string) => /^(?:[1-9]|1\d|20)$/.test(text);

/** Whether colleagues bring their own mailboxes, and how many. */
export function StaffMailboxesSetting() {
  const { data: settings } = useVavadoSettings();
  const [typed, setTyped] = useState<string>();
  // A change of the number alone leaves staffMailboxes undefined and gets the plain message.
  // Otherwise the words follow what was saved, not what was asked for.
  const { chosen, change, error, isPending } = useSettingsChange((saved, { staffMailboxes }) => {
    if (staffMailboxes === undefined) return translate('Saved');
    return saved.staffMailboxes
      ? translate('Managers and Staff can add their own mailboxes')
      : translate('Managers and Staff cannot add mailboxes');
  });
  if (!settings) return null;
  // With ?? a chosen false still wins over a saved true.
  const isOn = chosen.staffMailboxes ?? settings.staffMailboxes;
  // Undefined means untouched and shows the saved number. An emptied field is a string, so it
  // stays empty instead of jumping back.
  const most = typed ?? String(settings.mailboxesPerPerson);
  // With 5 saved, '12' can be saved, but '5' and ' 5 ' cannot, as they change nothing.
  const canSave = isAllowed(most.trim()) && Number(most) !== settings.mailboxesPerPerson;
  const forget = () => setTyped(undefined);
  return (
    <section className={panel.panel} aria-labelledby="staff-mailboxes">
      <div className={panel.form}>
        <label className={page.switch}>
          <h2 id="staff-mailboxes">{translate('Let staff add their own mailboxes')}</h2>
          <span>{isOn ? translate('On') : translate('Off')}</span>
          <Switch
            checked={isOn}
            disabled={isPending}
            onChange={({ target }) => change({ staffMailboxes: target.checked }, forget)}
          />
        </label>
        <p className={page.hint}>
          {translate(
            'Managers and Staff can connect a work mailbox they use. An Owner or Administrator approves it before any email comes in.',
          )}
        </p>
        <ErrorNotice error={error} />
        <form
          className={page.most}
          onSubmit={(event) => {
            event.preventDefault();
            // Repeats the button's condition and adds isPending, so a submit during a running save
            // sends nothing.
            if (canSave && !isPending) change({ mailboxesPerPerson: Number(most) }, forget);
          }}
        >
          <TextField
            label={translate('Mailboxes per person')}
            hint={translate('1 to 20')}
            inputMode="numeric"
            maxLength={4}
            value={most}
            onChange={({ target }) => setTyped(target.value)}
          />
          <Button type="submit" variant="secondary" disabled={!canSave} busy={isPending && canSave}>
            {translate('Save')}
          </Button>
        </form>
      </div>
    </section>
  );
}
