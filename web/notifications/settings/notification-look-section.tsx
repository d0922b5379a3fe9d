/*
 * Offers two radio groups: how much a notification reveals, and whether it goes to other devices
 * while the person is active here. No state is kept; each group shows its field of the settings
 * and hands change that field alone, so a choice in one does not resend the other.
 */
import { translate } from '#web/foundation/words.ts';
import { Choices } from './choices.tsx';
import { Section } from './section.tsx';
import type { SettingsController } from './use-notification-settings.ts';

/**
 * The option values are what gets saved, so they must stay within the types of preview and
 * whileActive, while labels and hints are only words. Each group also needs a name of its own:
 * native radio inputs that share a name form one group, where picking in one would clear the
 * other.
 */
export function NotificationLookSection({ value: { preview, whileActive }, change }: SettingsController) {
  return (
    <Section title={translate('How notifications look')}>
      <Choices
        legend={translate('A notification shows')}
        name="preview"
        value={preview}
        onChange={(chosen) => change({ preview: chosen })}
        options={[
          {
            value: 'full',
            label: translate('Who wrote it, and the message'),
            hint: translate('“Nora in #sales: The lease is signed”'),
          },
          {
            value: 'name',
            label: translate('Only who wrote it'),
            hint: translate('“Nora in #sales: Sent a message”'),
          },
          {
            value: 'none',
            label: translate('Nothing but what kind of news'),
            hint: translate('“New direct message”: open Halvo Varno to see who and what.'),
          },
        ]}
      />
      <Choices
        legend={translate('While I’m using Halvo Varno on another screen')}
        name="while-active"
        value={whileActive}
        onChange={(chosen) => change({ whileActive: chosen })}
        options={[
          {
            value: 'wait',
            label: translate('Wait a minute, and send it only if I have not read it'),
            hint: translate('Recommended: no double alerts while you are at your computer.'),
          },
          {
            value: 'now',
            label: translate('Send it at once to my phones and browsers'),
            hint: translate('Every notification reaches your phone straight away.'),
          },
          {
            value: 'never',
            label: translate('Don’t send any'),
            hint: translate('Only when you are away from Halvo Varno.'),
          },
        ]}
      />
    </Section>
  );
}
