/*
 * Explains how notifications behave while the desktop app runs and where the computer's own
 * settings for them are. It has no switch and holds no state.
 */
import { varnoDesktop } from '#web/foundation/host.ts';
import { translate } from '#web/foundation/words.ts';
import { Section } from '../settings/section.tsx';
import style from '../settings/settings.module.css';

export function ComputerPushSection() {
  return (
    <Section title={translate('This computer')}>
      <p>
        {translate(
          'On while the Halvo Varno app runs, also with its window closed: mentions, direct messages, replies and tickets assigned to you, as you choose below. Quitting Halvo Varno stops them until it opens again. With Halvo Varno’s own popups (below), nothing depends on those settings.',
        )}
      </p>
      <p className={style.note}>
        {translate('If none appear, check that your computer allows them in {where}.', {
          where: whereText(),
        })}
      </p>
    </Section>
  );
}

/**
 * Names the settings page by the platform that the desktop host reports. Any platform but mac and
 * windows, or no host at all, gets the general wording, so the sentence around it stays complete.
 */
function whereText(): string {
  if (varnoDesktop?.platform === 'mac') return translate('System Settings, Notifications, Halvo Varno');
  return varnoDesktop?.platform === 'windows'
    ? translate('Settings, System, Notifications, Halvo Varno')
    : translate('your desktop’s notification settings');
}
