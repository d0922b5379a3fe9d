import { Clock } from 'lucide-react';
import { useEffect } from 'react';
import type { RecessTime } from '#shared/records/games.ts';
import { isLookedAt } from '#web/foundation/looking.ts';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { beatRecessTime, useRecessTime } from '../queries.ts';
import style from './recess-time.module.css';

/** Nothing new can be begun then. What goes on can be finished. */
export const isRecessTimeUsedUp = (time: RecessTime | undefined): boolean => time?.leftSeconds === 0;

/** How long the person may still play today. Nothing where there is no limit. */
export function RecessTimeLeft() {
  const { data: time } = useRecessTime();
  if (!time || time.limitMinutes === null || time.leftSeconds === null) return null;
  if (isRecessTimeUsedUp(time)) {
    return (
      <Notice kind="info">
        {translate(
          'Your Recess time for today is used up. A game already under way can still be finished. More time comes tomorrow.',
        )}
      </Notice>
    );
  }
  const n = Math.ceil(time.leftSeconds / 60);
  return (
    <p className={style.left}>
      <Clock />
      {n === 1
        ? translate('1 minute of Recess left today')
        : translate('{n} minutes of Recess left today', { n })}
    </p>
  );
}

const BEAT_MS = 30_000;

/**
 * While the person plays something that has no moves, and looks at it. A beat that gets lost is made up for by the next one.
 */
export function useRecessHeartbeat(isActive: boolean): void {
  useEffect(() => {
    if (!isActive) return undefined;
    const beat = () => {
      if (isLookedAt()) beatRecessTime().catch(() => {});
    };
    beat();
    const timer = setInterval(beat, BEAT_MS);
    return () => clearInterval(timer);
  }, [isActive]);
}
