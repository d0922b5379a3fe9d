/*
 * Lets a person pause notifications for a while or resume them, showing one of two views depending
 * on whether `pausedUntil` lies ahead. Each press goes through `change` as an absolute ISO time,
 * or null to resume, and the toast is handed along as the callback for when the save succeeds.
 * Times are reckoned from the server's clock, so a wrong device clock neither shortens nor
 * stretches a pause.
 */
import { CirclePause } from 'lucide-react';
import { useState } from 'react';
import { MINUTE_MS } from '#shared/vocabulary/durations.ts';
import { shortDayTime } from '#web/foundation/format.ts';
import { rightNow, serverNow } from '#web/foundation/server-clock.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { Section } from './section.tsx';
import style from './settings.module.css';
import type { SettingsController } from './use-notification-settings.ts';

/**
 * Strictly later: a pause ending this very moment is over. A time that can't be parsed gives NaN,
 * which compares false and so counts as no pause.
 */
const isToCome = (time: string): boolean => Date.parse(time) > serverNow();

/**
 * Eight o'clock on the next calendar day in the device's time zone. `setDate` rolls over month
 * ends, so 31 January becomes 1 February. Pressed at 00:30, it means the day after, 31 and a half
 * hours on.
 */
function tomorrowMorning(): Date {
  const day = rightNow();
  day.setDate(day.getDate() + 1);
  day.setHours(8, 0, 0, 0);
  return day;
}

export function PauseSection({ value: { pausedUntil }, change }: SettingsController) {
  const toast = useToast();
  // Each press takes its button away: the one that comes instead gets the focus.
  const [wasPressed, setPressed] = useState(false);
  const pause = (until: Date) => {
    setPressed(true);
    const time = until.toISOString();
    change({ pausedUntil: time }, () =>
      toast(translate('Notifications paused until {time}.', { time: shortDayTime(time) })),
    );
  };
  // Returns the handler rather than running it, so the clock is read at the press and not when the
  // buttons were drawn.
  const pauseFor = (minutes: number) => () => pause(new Date(serverNow() + minutes * MINUTE_MS));
  const resume = () => {
    setPressed(true);
    change({ pausedUntil: null }, () => toast(translate('Notifications are back on.')));
  };
  // A `pausedUntil` in the past shows the buttons again, so an expired pause needs no clearing.
  const isPaused = pausedUntil !== null && isToCome(pausedUntil);

  return (
    <Section title={translate('Pause notifications')}>
      {isPaused ? (
        <div className={style.paused}>
          <CirclePause />
          <p>
            {translate(
              'Paused until {time}. Nothing reaches your phones or browsers until then; it all waits in My Work.',
              { time: shortDayTime(pausedUntil) },
            )}
          </p>
          <Button variant="secondary" autoFocus={wasPressed} onClick={resume}>
            {translate('Resume now')}
          </Button>
        </div>
      ) : (
        <>
          <p>
            {translate('For a meeting, a day off or some focus time. Everything still waits in My Work.')}
          </p>
          <div role="group" aria-label={translate('Pause for')} className={style.buttons}>
            <Button size="sm" variant="secondary" autoFocus={wasPressed} onClick={pauseFor(30)}>
              {translate('30 minutes')}
            </Button>
            <Button size="sm" variant="secondary" onClick={pauseFor(60)}>
              {translate('1 hour')}
            </Button>
            <Button size="sm" variant="secondary" onClick={pauseFor(120)}>
              {translate('2 hours')}
            </Button>
            <Button size="sm" variant="secondary" onClick={() => pause(tomorrowMorning())}>
              {translate('Until tomorrow 8:00')}
            </Button>
          </div>
        </>
      )}
    </Section>
  );
}
