/*
 * Warns when calls cannot ring or cannot show over the lock screen, and leads to the setting that
 * changes it. The alerts come from useCallAlerts, missingIn picks the one thing to ask for, and
 * that same value chooses both the wording and the settings to open. Putting it off writes a
 * deadline to the device and sets local state too, so the banner goes at once and stays away on
 * later mounts.
 */
import { X } from 'lucide-react';
import { useState } from 'react';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { keepOnDevice, readFromDevice } from '#web/foundation/device/device-storage.ts';
import { Button, IconButton } from '#web/foundation/ui/button.tsx';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { missingIn, openCallAlertSettings, useCallAlerts } from './call-alerts.ts';
import style from './lock-screen-calls.module.css';

const LATER = 'varno.lock-calls-later';
const LATER_MS = 7 * DAY_MS;

/** Calls cannot ring on this phone, or not show while it is locked. Most people never find out by themselves. */
export function LockScreenCallsBanner() {
  const alerts = useCallAlerts();
  // Read once, on mounting: a deadline that passes while the banner is mounted changes nothing
  // until it mounts again. With nothing stored, 0 lies in the past and the banner may show.
  const [isLater, setLater] = useState(() => Number(readFromDevice(LATER) ?? 0) > Date.now());
  const missing = alerts && missingIn(alerts);
  if (!missing || isLater) return null;
  const isOff = missing === 'notifications';
  const wait = () => {
    keepOnDevice(LATER, String(Date.now() + LATER_MS));
    setLater(true);
  };
  return (
    <Notice kind="warn">
      <div className={style.banner}>
        <p>
          <b>
            {isOff
              ? translate('Calls are off on this phone')
              : translate('Calls do not show on your lock screen')}
          </b>
          <br />
          {isOff
            ? translate(
                'Turn on Halvo Varno notifications and the Calls category, or calls will not ring on this phone.',
              )
            : translate(
                'While the phone is locked, a call only rings: you cannot see who is calling or answer without unlocking. Allow Halvo Varno to show calls on the lock screen.',
              )}
        </p>
        <span className={style.actions}>
          <Button size="sm" onClick={() => openCallAlertSettings(missing)}>
            {isOff ? translate('Turn on') : translate('Allow')}
          </Button>
          <IconButton size="sm" label={translate('Not now')} icon={<X />} onClick={wait} />
        </span>
      </div>
    </Notice>
  );
}
