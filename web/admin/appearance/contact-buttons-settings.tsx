/*
 * Draws the panel where someone switches the contact buttons on or off and sees what calls and
 * texts open with. These choices are read through hooks and written through setters of the same
 * module, so no component state is held here. The panel reads both preferred apps and hands each
 * to a line, which shows either the app's name or that there is a choice each time. A preferred
 * app can only be forgotten here, by setting it to null, not picked.
 */
import type { Word } from '#shared/words.ts';
import { wordKey } from '#shared/words.ts';
import {
  type PreferredApp,
  setContactButtons,
  setPreferredApp,
  useContactButtons,
  usePreferredApp,
} from '#web/foundation/contact/choices.ts';
import { classes } from '#web/foundation/look/classes.ts';
import controls from '#web/foundation/look/controls.module.css';
import panel from '#web/foundation/look/panel.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './appearance.module.css';

/** Of this device: each has calling apps of its own. */
export function ContactButtonsSettings() {
  const isOn = useContactButtons();
  return (
    <section tabIndex={-1} className={classes(panel.panel, panel.form)}>
      <h2>{translate('Phone numbers and email addresses')}</h2>
      <label className={controls.choice}>
        <input type="checkbox" checked={isOn} onChange={({ target }) => setContactButtons(target.checked)} />
        <span>
          {translate('Show Call, Text, Email and Open link buttons in messages and emails')}
          <small>
            {translate(
              "Small buttons after each US or Canadian phone number call it with this device's calling app (the phone, FaceTime or another you chose) or text it (Messages, WhatsApp, or in the phone apps your own business phone app). One after each email address starts a new email from Halvo Varno (or your own email app if you don't send email from Halvo Varno), and one after each link in an email opens it. Kept on this device only, as each can have its own calling app.",
            )}
          </small>
        </span>
      </label>
      <div className={style.apps}>
        <CallTextAppLine kind="call" value={usePreferredApp('call')} />
        <CallTextAppLine kind="text" value={usePreferredApp('text')} />
      </div>
    </section>
  );
}

/**
 * Keyed by the same `kind` that the setter takes, so one line component serves both. The texts are
 * only marked with `wordKey` here and translated when a line is drawn: this object is built once,
 * as the module loads, and a text translated here would be fixed at that moment.
 */
const TEXTS = {
  call: {
    chosen: wordKey('Call opens: {app}'),
    open: wordKey('Call opens: a choice each time (Phone, WhatsApp or your own app)'),
    change: wordKey('Change the app for calls'),
  },
  text: {
    chosen: wordKey('Text opens: {app}'),
    open: wordKey('Text opens: a choice each time (Text message, WhatsApp or your own app)'),
    change: wordKey('Change the app for texts'),
  },
} as const satisfies Record<string, Record<string, Word>>;

type CallTextAppLineProps = { kind: 'call' | 'text'; value: PreferredApp | null };

/** What a Call or Text button opens without asking. "Change" has it ask again. */
function CallTextAppLine({ kind, value }: CallTextAppLineProps) {
  // With `value` null the line shows `open` and no button, as there is nothing to forget. With an
  // app named "Dialer" it shows `chosen` with that name in place of {app}, and the button clears
  // the choice for this `kind` alone.
  const { chosen, open, change } = TEXTS[kind];
  return (
    <p>
      {value ? translate(chosen, { app: appName(value) }) : translate(open)}
      {value && (
        <Button
          size="sm"
          variant="secondary"
          aria-label={translate(change)}
          onClick={() => setPreferredApp(kind, null)}
        >
          {translate('Change')}
        </Button>
      )}
    </p>
  );
}

/**
 * Only the kind 'app' carries a name of its own, which is shown untranslated.
 */
function appName(app: PreferredApp): string {
  if (app.kind === 'app') return app.name;
  if (app.kind === 'phone') return translate('Phone');
  // Whatever is left after the other kinds reads as WhatsApp, so a kind added to `PreferredApp`
  // needs a branch of its own before this.
  return app.kind === 'sms' ? translate('Text message') : translate('WhatsApp');
}
