/*
 * Draws the fields for one mail server, incoming or outgoing, and keeps no state of its own. What
 * is shown comes from `form`, and each keystroke hands a complete new form to `onChange`, so the
 * owner has to store it for the typing to appear. Nothing is checked or trimmed here: the port
 * stays text until `serverPayload` turns it into a number.
 */
import { inEnglish } from '#shared/words.ts';
import controls from '#web/foundation/look/controls.module.css';
import { TextField } from '#web/foundation/ui/fields.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './connecting.module.css';
import type { ServerForm } from './server-form.ts';

type ServerFieldsProps = {
  title: string;
  form: ServerForm;
  /**
   * Gets the whole form, not just the field that changed, so it can replace the old one.
   */
  onChange: (form: ServerForm) => void;
  /** One is saved, and stays unless another is typed. */
  hasPassword?: boolean;
  /** It is asked for elsewhere. */
  withoutPassword?: boolean;
};

/**
 * `hasPassword` changes only the label, while `withoutPassword` takes the field away and leaves
 * `form.password` as it was. Leaving the field empty works as the label says because
 * `serverPayload` omits an empty password.
 */
export function ServerFields({
  title,
  form,
  onChange,
  hasPassword = false,
  withoutPassword = false,
}: ServerFieldsProps) {
  // Builds on the form of the last render: typing 587 as the port passes on the same host and user
  // name with `port: '587'`. Fields that change together belong in one call, or the second call
  // would undo the first.
  const change = (changed: Partial<ServerForm>) => onChange({ ...form, ...changed });
  return (
    <fieldset className={style.server}>
      <legend>{title}</legend>
      <div className={style.hostAndPort}>
        <TextField
          label={translate('Server')}
          placeholder={translate('e.g. {server}', { server: inEnglish('imap.example.com') })}
          dir="ltr"
          autoComplete="off"
          autoCapitalize="none"
          spellCheck={false}
          maxLength={253}
          value={form.host}
          onChange={({ target }) => change({ host: target.value })}
        />
        <TextField
          label={translate('Port')}
          inputMode="numeric"
          dir="ltr"
          maxLength={5}
          value={form.port}
          onChange={({ target }) => change({ port: target.value })}
        />
      </div>
      <TextField
        label={translate('User name')}
        dir="ltr"
        autoComplete="off"
        autoCapitalize="none"
        spellCheck={false}
        maxLength={254}
        value={form.username}
        onChange={({ target }) => change({ username: target.value })}
      />
      {!withoutPassword && (
        <TextField
          label={
            hasPassword
              ? translate('Password (leave empty to keep the saved one)')
              : translate('Password or app password')
          }
          type="password"
          autoComplete="new-password"
          maxLength={500}
          value={form.password}
          onChange={({ target }) => change({ password: target.value })}
        />
      )}
      <label className={controls.choice}>
        <input
          type="checkbox"
          checked={form.secure}
          onChange={({ target }) => change({ secure: target.checked })}
        />
        <span>{translate('Use SSL/TLS from the start (ports 465 and 993)')}</span>
      </label>
    </fieldset>
  );
}
