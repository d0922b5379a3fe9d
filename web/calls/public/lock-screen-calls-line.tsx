/*
 * Turns what the phone reports about call alerts into one line of the settings: nothing without a
 * report, a plain sentence when nothing is missing, and otherwise an explanation with a button.
 */
import { Button } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import { missingIn, openCallAlertSettings, useCallAlerts } from '../phone/call-alerts.ts';
import style from '../phone/lock-screen-calls.module.css';

/** In the settings: whether calls show on the phone's lock screen. Nothing where the phone does not tell. */
export function LockScreenCallsLine() {
  const alerts = useCallAlerts();
  if (!alerts) return null;
  const missing = missingIn(alerts);
  if (!missing) return <p>{translate('Calls show on the lock screen, with who is calling and Answer.')}</p>;
  // Any other missing part gets the lock screen wording. The button hands on the same `missing`
  // value, so text and opened settings belong together.
  const isOff = missing === 'notifications';
  return (
    <div className={style.line}>
      <p>
        {isOff
          ? translate(
              'Calls are off on this phone. Turn on Halvo Varno notifications and the Calls category.',
            )
          : translate('Calls do not show on your lock screen yet: a locked phone only rings.')}
      </p>
      <Button variant="secondary" size="sm" onClick={() => openCallAlertSettings(missing)}>
        {isOff ? translate('Turn on') : translate('Allow')}
      </Button>
    </div>
  );
}
