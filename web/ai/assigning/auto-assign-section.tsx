/*
 * Lets those who manage the team switch automatic assigning on or off and write down what each
 * person handles; others read only whether it is on. The switch and the rows save apart from each
 * other, each showing its own error. Each row lays unsent text, kept on the device, over the
 * stored text, and drops it once a save has caught up with it.
 */
import { useMutation } from '@tanstack/react-query';
import type { AssignPerson } from '#shared/records/qimo.ts';
import { unsentStore } from '#web/foundation/device/unsent.ts';
import { classes } from '#web/foundation/look/classes.ts';
import controls from '#web/foundation/look/controls.module.css';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { useMe } from '#web/foundation/me.tsx';
import { useStore } from '#web/foundation/store.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { TextField } from '#web/foundation/ui/fields.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import type { QimoCardProps } from '../settings/on-off-card.tsx';
import { saveHandles, useAssignPeople } from '../settings/queries.ts';
import style from '../settings/settings.module.css';
import { stateWord } from '../settings/state-word.ts';
import { Tick } from '../settings/tick.tsx';
import { useSwitch } from '../settings/use-switch.ts';

/** Whether Halvo Qimo gives out the tickets that nobody got, and what it should know for that. */
export function AutoAssignSection({ status: { autoAssign }, manages }: QimoCardProps) {
  // The words depend on the settings handed in as `now`, not on the `autoAssign` this render began
  // with, which may still be the old value.
  const switching = useSwitch((now) =>
    now.autoAssign
      ? translate('Halvo Qimo gives out tickets now')
      : translate('Halvo Qimo no longer gives out tickets'),
  );
  // HandlesFieldset is mounted only for those who manage, so its query for people is not made for
  // anyone else.
  return (
    <section className={classes(panel.panel, panel.form)}>
      <h2>{translate('Giving out tickets')}</h2>
      <p>
        {translate(
          'When no rule, mailbox or sharing gives a new ticket to anyone, Halvo Qimo reads it and gives it to the person it is for: someone the customer names, the person who handles that kind of thing, or who had tickets like it. When it can’t tell, an Owner or Administrator gets it. Each ticket’s history says why, and anyone can give it to someone else.',
        )}
      </p>
      <ErrorNotice error={switching.error} />
      {manages ? (
        <>
          <div className={controls.choices}>
            <Tick
              checked={autoAssign}
              busy={switching.isPending}
              hint={translate('Switching it on gives out the tickets waiting with nobody now, too.')}
              onChange={(next) => switching.mutateAsync({ autoAssign: next })}
            >
              {translate('Let Halvo Qimo give out the tickets nobody got')}
            </Tick>
          </div>
          <HandlesFieldset />
        </>
      ) : (
        <p className={text.muted}>
          {translate('Giving out tickets is {state}. An Owner or Administrator can change this.', {
            state: stateWord(autoAssign),
          })}
        </p>
      )}
    </section>
  );
}

function HandlesFieldset() {
  // The error is shown only while there is no data. Once rows are there, a later failed load
  // leaves them in place, and with them what is being typed.
  const { data, error } = useAssignPeople();
  return (
    <fieldset className={style.people}>
      <legend>{translate('What each person handles')}</legend>
      <p className={classes(text.small, text.muted)}>
        {translate(
          'In your own words, like “Payroll and new clients”. Optional: Halvo Qimo also learns from who had which tickets.',
        )}
      </p>
      {!data && <ErrorNotice error={error} />}
      {data?.people.map((person) => (
        <HandlesRow key={person.membershipId} person={person} />
      ))}
    </fieldset>
  );
}

/**
 * Null means that nobody has typed here, and an empty string that somebody cleared the field. The
 * two must stay apart: the first shows the stored text, the second an empty field that can be
 * saved.
 */
type Typed = { text: string | null };
/**
 * One shared object for the untouched state, used as the starting value and whenever the typed
 * text is dropped.
 */
const NOTHING: Typed = { text: null };

/** Shows what is stored, also when a colleague saves something, until somebody types here. The device keeps that until it is saved. */
function HandlesRow({ person: { membershipId, name, handles } }: { person: AssignPerson }) {
  const toast = useToast();
  // Part of the store's key, so that two members who use the same device do not see each other's
  // unsent words about a person.
  const writer = useMe().me.membership?.id ?? '';
  const unsent = unsentStore(`handles.${membershipId}.${writer}`, NOTHING);
  const { text: typed } = useStore(unsent);
  const saving = useMutation({
    mutationFn: saveHandles,
    // Compares what is in the field now with what was sent, both without outer spaces and with
    // null as empty. If "Payroll" was saved and the field says "Payroll ", the typed text is
    // dropped; if it says "Payroll and clients" by now, it stays as an unsaved change.
    onSuccess: (_, saved) => {
      // What was typed meanwhile stays.
      unsent.set((now) => ((now.text?.trim() ?? '') === (saved.handles ?? '') ? NOTHING : now));
      toast(translate('Saved'));
    },
  });
  const stored = handles ?? '';
  // Only null falls back to the stored text. With `||`, a field that somebody cleared would fill
  // up again at once.
  const shown = typed ?? stored;
  // Outer spaces alone are no change: "Payroll " over a stored "Payroll" leaves the button
  // disabled.
  const isChanged = shown.trim() !== stored;
  return (
    <form
      className={style.person}
      onSubmit={(event) => {
        event.preventDefault();
        // Repeats the button's conditions, since a form can be submitted by other ways than a
        // click. Blank text is sent as null, which stands for nothing written.
        if (isChanged && !saving.isPending) saving.mutate({ membershipId, handles: shown.trim() || null });
      }}
    >
      <TextField
        label={<span dir="auto">{name}</span>}
        maxLength={200}
        placeholder={translate('Not written')}
        value={shown}
        onChange={({ target }) => unsent.set(target.value === stored ? NOTHING : { text: target.value })}
      />
      <Button type="submit" variant="secondary" size="sm" busy={saving.isPending} disabled={!isChanged}>
        {translate('Save')}
      </Button>
      <ErrorNotice error={saving.error} />
    </form>
  );
}
