/*
 * Offers a tick box for the email about unseen news and, while it is on, a select for the delay.
 * Each control hands change only its own field, so switching the email off does not send a new
 * delay.
 */
import { DIGEST_DELAY_MINUTES, type DigestDelayMinutes } from '#shared/vocabulary/notifications.ts';
import { Select } from '#web/foundation/ui/fields.tsx';
import { translate } from '#web/foundation/words.ts';
import { Tick } from './choices.tsx';
import { Section } from './section.tsx';
import type { SettingsController } from './use-notification-settings.ts';

/**
 * A select reports strings, so '60' is turned into 60 before it is passed on. The cast holds
 * because the options are made from DIGEST_DELAY_MINUTES.
 */
export function EmailDigestSection({ value: { email, emailDelayMin }, change }: SettingsController) {
  return (
    <Section title={translate('Email')}>
      <Tick
        label={translate('Email me what I have not seen')}
        hint={translate(
          'One email with how many mentions, messages and tickets are waiting, at most once an hour. Never sent while Halvo Varno is open.',
        )}
        checked={email}
        onChange={(isOn) => change({ email: isOn })}
      />
      {email && (
        <Select
          label={translate('Send it when something is still unread after')}
          value={emailDelayMin}
          onChange={({ target }) => change({ emailDelayMin: Number(target.value) as DigestDelayMinutes })}
        >
          {DIGEST_DELAY_MINUTES.map((count) => (
            <option key={count} value={count}>
              {count === 60 ? translate('1 hour') : translate('{count} minutes', { count })}
            </option>
          ))}
        </Select>
      )}
    </Section>
  );
}
