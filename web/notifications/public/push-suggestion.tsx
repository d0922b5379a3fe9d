/*
 * Weighs the browser's push state, the answer from last time and a put-off time kept on the
 * device, and draws the offer only when they agree. Turning on goes through useAction, and putting
 * off hides the offer at once.
 */
import { Bell, X } from 'lucide-react';
import { useState } from 'react';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { useAsLastTime } from '#web/foundation/device/as-last-time.ts';
import { keepOnDevice, readFromDevice } from '#web/foundation/device/device-storage.ts';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import { Button, IconButton } from '#web/foundation/ui/button.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { useAction } from '#web/foundation/ui/use-action.ts';
import { translate } from '#web/foundation/words.ts';
import { useWebPush } from '../browser/use-web-push.ts';
import style from './push-suggestion.module.css';

/** Until when it stays away, in ms. */
const PUT_OFF = 'varno.push-suggestion.2';
const PUT_OFF_MS = 30 * DAY_MS;

/** Offers the browser's notifications to whoever was never asked. For the top of the start page. */
export function PushSuggestion() {
  const { available, serverReady, on, permission, enable } = useWebPush();
  const toast = useToast();
  // A missing value converts to 0 or NaN, and neither is greater than now, so without a stored
  // time the offer is not held back.
  const [isPutOff, setIsPutOff] = useState(() => Number(readFromDevice(PUT_OFF)) > Date.now());
  const { mutate: turnOn, isPending } = useAction(enable, (isOn) => {
    if (isOn) toast(translate('Notifications are on for this browser.'));
  });
  // A permission other than 'default' settles the matter alone. Otherwise both the server and the
  // subscription state must have answered; until then undefined is passed on instead of a guess.
  const isKnown = permission !== 'default' || (serverReady && on !== null);
  const isOffered = useAsLastTime(
    'varno.push-suggestion.shown',
    isKnown ? available && on === false && permission === 'default' : undefined,
  );
  if (isPutOff || !isOffered) return null;

  const putOff = () => {
    // The stored time is read only at mount, so it serves later visits; the state set next hides
    // the offer in this one.
    keepOnDevice(PUT_OFF, String(Date.now() + PUT_OFF_MS));
    setIsPutOff(true);
  };
  return (
    <section
      aria-label={translate('Browser notifications')}
      className={classes(panel.panel, style.suggestion)}
    >
      <Bell />
      <p>
        {translate(
          'Get a notification when someone messages you, mentions you or assigns you a ticket, even with Halvo Varno closed.',
        )}
      </p>
      <Button size="sm" busy={isPending} onClick={() => turnOn()}>
        {translate('Turn on')}
      </Button>
      <IconButton size="sm" icon={<X />} label={translate('Not now')} onClick={putOff} />
    </section>
  );
}
