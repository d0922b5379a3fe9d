/*
 * Heads the presenter's view with the name of what is shown, the times, the state of the audience,
 * and the buttons to close or end. All of it but the name and the last two buttons appears only in
 * the presenting phase. The facts come from the session's store, while closing and ending are
 * handed to the caller. A clock of its own ticks for the times, so the rest of the bar is not
 * drawn anew each second.
 */
import { useEffect, useState } from 'react';
import { formatElapsed } from '#shared/vocabulary/presentation-model.ts';
import { formatNumber, shortTimeText } from '#web/foundation/format.ts';
import text from '#web/foundation/look/text.module.css';
import { useStorePart } from '#web/foundation/store.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import { SoundButton } from '../audience/sound-button.tsx';
import type { PresentedSibbo } from '../audience/use-sibbo.ts';
import type { PresenterSession } from './presenter-session.ts';
import { SibboButton } from './sibbo-button.tsx';
import style from './top-bar.module.css';

type TopBarProps = {
  session: PresenterSession;
  sibbo: PresentedSibbo;
  name: string;
  /** Of the heading. */
  labelId: string;
  onClose: () => void;
  onEnd: () => void;
};

export function TopBar({ session, sibbo, name, labelId, onClose, onEnd }: TopBarProps) {
  const isPresenting = useStorePart(session.store, ({ phase }) => phase === 'presenting');
  const since = useStorePart(session.store, ({ since }) => since);
  const hasLive = useStorePart(session.store, ({ presentation }) => Boolean(presentation?.live));
  const n = useStorePart(session.store, ({ listeners }) => listeners);
  // Goes before `isLost` in the status line, and `isLost` before the number of listeners. It also
  // brings up the line when the presentation is not live, so a broken connection is reported
  // either way.
  const isCutOff = useStorePart(session.store, ({ isCutOff }) => isCutOff);
  const isLost = useStorePart(session.store, ({ room }) => room === 'lost');
  // The name stands twice in the heading: once in a visually hidden sentence for screen readers,
  // once plain for the eye. `labelId` lets an element elsewhere take this heading as its label.
  return (
    <header className={style.bar}>
      <h2 id={labelId} className={text.clip} title={name}>
        <span className={text.hidden}>{translate('Presenting {name}', { name })}</span>
        <span aria-hidden="true" dir="auto">
          {name}
        </span>
      </h2>
      {isPresenting && (
        <p className={style.facts}>
          <Times since={since} />
          {(hasLive || isCutOff) && (
            <span role="status" className={isCutOff ? style.cutOff : undefined}>
              {isCutOff
                ? translate('No connection. Reconnecting…')
                : isLost
                  ? translate('Sound has stopped. The slides still follow.')
                  : translate('{n} listening', { n: formatNumber(n) })}
            </span>
          )}
        </p>
      )}
      <div className={style.actions}>
        {isPresenting && <SibboButton session={session} {...sibbo} />}
        {isPresenting && <SoundButton session={session} />}
        <Button
          variant="secondary"
          aria-label={translate('Close the presenter view')}
          title={translate('Close (the talk carries on for 10 minutes)')}
          onClick={onClose}
        >
          {translate('Close')}
        </Button>
        <Button
          variant="danger"
          aria-label={translate('End the presentation')}
          title={translate('End')}
          onClick={onEnd}
        >
          {translate('End')}
        </Button>
      </div>
    </header>
  );
}

/** How long it has taken, and how late it is. */
function Times({ since }: { since: number }) {
  // `Date.now` is passed as a function, so React calls it for the first render only.
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    // Reads the clock anew instead of adding 1000, so ticks that come late, as in a background
    // tab, leave no lasting error. After 90 seconds `now - since` is about 90,000, however many
    // ticks there were.
    const timer = setInterval(() => setNow(Date.now()), 1000);
    // Without this the interval would go on after the times have left the screen.
    return () => clearInterval(timer);
  }, []);
  // Both times come from the same `now`, so they change together.
  return (
    <>
      <time role="timer" aria-label={translate('Time presenting')} title={translate('Time presenting')}>
        <b>{formatElapsed(now - since)}</b>
      </time>
      <time aria-label={translate('Time now')} title={translate('Time now')}>
        {shortTimeText(new Date(now))}
      </time>
    </>
  );
}
