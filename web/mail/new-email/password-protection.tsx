/*
 * Lets the writer lock an e-mail behind a password and choose how long its link works. The two
 * values take different ways: the days belong to the caller and go up through `onChange`, while
 * the password is written straight to the store in memory by `changePassword`, which also marks
 * the e-mail as changed.
 */
import { useId } from 'react';
import { EMAIL_LIMITS, LOCKED_EMAIL_DAYS } from '#shared/vocabulary/emails.ts';
import controls from '#web/foundation/look/controls.module.css';
import { useStore } from '#web/foundation/store.ts';
import { Select, TextField } from '#web/foundation/ui/fields.tsx';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './new-email-composer.module.css';
import { changePassword, type EmailForm, emailPasswords, type LockedDays } from './unsent-email.ts';

type PasswordProtectionProps = {
  form: EmailForm;
  /** Null for an ordinary e-mail. */
  days: LockedDays | null;
  /**
   * Ticking the box gives 7, unticking it null. The select's value is a string, so "30" is turned
   * into the number 30 first. The caller has to hand the new value back as `days`, or the box does
   * not change.
   */
  onChange: (days: LockedDays | null) => void;
};

export function PasswordProtection({ form, days, onChange }: PasswordProtectionProps) {
  // Unticking the box leaves the password in memory, so it is there again when the box is ticked
  // once more.
  const password = useStore(emailPasswords)[form.name] ?? '';
  const box = useId();
  return (
    <div className={style.protection}>
      <label htmlFor={box} className={controls.choice}>
        <input
          id={box}
          type="checkbox"
          checked={days !== null}
          onChange={({ target }) => onChange(target.checked ? 7 : null)}
        />
        <span>{translate('Password-protect this email (confidential)')}</span>
      </label>
      {days !== null && (
        <>
          <TextField
            label={translate('Password')}
            hint={translate(
              'Share this password with the customer another way, for example by phone. 8 to 72 characters.',
            )}
            autoComplete="off"
            autoCapitalize="none"
            spellCheck={false}
            maxLength={EMAIL_LIMITS.passwordMost}
            value={password}
            onChange={({ target }) => changePassword(form, target.value)}
          />
          <Select
            label={translate('Link works for')}
            value={days}
            onChange={({ target }) => onChange(Number(target.value) as LockedDays)}
          >
            {LOCKED_EMAIL_DAYS.map((choice) => (
              <option key={choice} value={choice}>
                {choice === 7 ? translate('7 days') : translate('30 days')}
              </option>
            ))}
          </Select>
          <Notice kind="info">
            {translate(
              "The customer's email carries only a link: no subject, no message. They open it with the password. Files cannot be attached to a protected email.",
            )}
          </Notice>
        </>
      )}
    </div>
  );
}
