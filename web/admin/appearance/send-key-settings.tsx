/*
 * Lets someone choose which key sends a message. The current choice comes from a hook, and picking
 * a card calls the setter of the same module directly, so there is no save button and no state of
 * its own.
 */
import { type SendKey, setEnterSends, useEnterSends } from '#web/foundation/compose/send-key.ts';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { translate } from '#web/foundation/words.ts';
import { OptionRadio, Options } from './options.tsx';

/** Of this device: phones have no Shift + Enter. */
export function SendKeySettings() {
  const current = useEnterSends();
  // In each entry stand the value that is stored, the card's label and the hint below it. The list
  // is built inside the component so that its texts are translated when it is drawn, not when the
  // module loads.
  const choices: readonly [SendKey, string, string][] = [
    ['enter', translate('Enter sends'), translate('Shift + Enter for a new line')],
    ['shift-enter', translate('Shift + Enter sends'), translate('Enter for a new line')],
  ];
  return (
    <section className={classes(panel.panel, panel.form)}>
      <h2>{translate('Sending messages')}</h2>
      <Options legend={translate('Sending messages')}>
        {choices.map(([key, label, hint]) => (
          <OptionRadio key={key} name="enter-sends" value={key} current={current} onPick={setEnterSends}>
            {label}
            <small>{hint}</small>
          </OptionRadio>
        ))}
      </Options>
      <p className={classes(text.small, text.muted)}>
        {translate(
          'Kept on this device. Phones and tablets start with Enter for a new line, as their own keyboard has no Shift + Enter. Ctrl or Cmd + Enter always sends.',
        )}
      </p>
    </section>
  );
}
