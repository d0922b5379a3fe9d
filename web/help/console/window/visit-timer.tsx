/*
 * Counts down to the moment access ends and reports once it has come. The end time is put on this
 * device's clock first, and the seconds left drive both the text and the style.
 */
import { useEffect, useEffectEvent } from 'react';
import { hoursText, useSecondsUntil } from '#web/foundation/countdown.tsx';
import { evenTimeText } from '#web/foundation/format.ts';
import { classes } from '#web/foundation/look/classes.ts';
import { onThisClock } from '#web/foundation/server-clock.ts';
import { translate } from '#web/foundation/words.ts';
import style from './window.module.css';

/**
 * In seconds: 299 left gets the style, 300 does not yet.
 */
const SOON_S = 5 * 60;

/** `onOver`: the time has just run out. */
export function VisitTimer({ expiresAt, onOver }: { expiresAt: string; onOver: () => void }) {
  const left = useSecondsUntil(onThisClock(Date.parse(expiresAt)));
  const isOver = left === 0;
  // Reads the newest onOver without being a dependency, so a parent's new function does not report
  // the end again.
  const tellOver = useEffectEvent(onOver);
  useEffect(() => {
    if (isOver) tellOver();
  }, [isOver]);
  return (
    <span
      role="timer"
      title={translate('Access ends at {time}', { time: evenTimeText(expiresAt) })}
      className={classes(style.timer, left < SOON_S && style.soon)}
    >
      <span>{translate('Ends in')} </span>
      <b>{hoursText(left)}</b>
    </span>
  );
}
