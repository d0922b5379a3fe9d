/*
 * Covers the slide with a notice, a countdown and a button to leave. It ends nothing by itself: at
 * zero just the words change, and leaving is up to `onLeave`. The running time is hidden from
 * screen readers, which get a sentence with the whole minutes instead.
 */
import { PRESENTER_AWAY_MS } from '#shared/vocabulary/presentations.ts';
import { minutesText, useSecondsUntil } from '#web/foundation/countdown.tsx';
import text from '#web/foundation/look/text.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './presenter-away.module.css';

/** Over the slide: how long there is still something to wait for. */
export function PresenterAway({ since, onLeave }: { since: number; onLeave: () => void }) {
  // `since` is a time in milliseconds, like the follower's `missedSince`. That one is set about 8
  // seconds late but holds the earlier moment, so those seconds are gone from the countdown
  // already.
  const seconds = useSecondsUntil(since + PRESENTER_AWAY_MS);
  return (
    <div className={style.away}>
      <div>
        <h2 role="status">{translate('The presenter has left')}</h2>
        <p>
          {translate('Waiting for them to come back.')} {/* Read out once, not each second. */}
          <span className={text.hidden}>
            {translate('It ends within {minutes} minutes unless they come back.', {
              minutes: PRESENTER_AWAY_MS / 60_000,
            })}
          </span>
          <span aria-hidden="true">
            {seconds === 0
              ? translate('Ending now…')
              : translate('This presentation ends in {time}.', { time: minutesText(seconds) })}
          </span>
        </p>
        <Button variant="secondary" onClick={onLeave}>
          {translate('Leave')}
        </Button>
      </div>
    </div>
  );
}
