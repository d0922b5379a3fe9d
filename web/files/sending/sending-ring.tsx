/*
 * Draws upload progress as a ring around a percentage; the number goes to screen readers through
 * the progressbar attributes, so the drawing and the visible text are hidden from them.
 */
import { translate } from '#web/foundation/words.ts';
import style from './sending-tile.module.css';

/**
 * Circumference of the r=18 circle, about 113.1: at 25 percent the dash is 28.3 long, and a gap of
 * a whole turn keeps a second dash from showing.
 */
const LENGTH = 2 * Math.PI * 18;

export function SendingRing({ percent, name }: { percent: number; name: string }) {
  return (
    <span
      role="progressbar"
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={percent}
      aria-label={translate('Sending {name}', { name })}
      className={style.ring}
    >
      <svg viewBox="0 0 44 44" aria-hidden="true">
        <circle cx="22" cy="22" r="18" />
        <circle cx="22" cy="22" r="18" strokeDasharray={`${(LENGTH * percent) / 100} ${LENGTH}`} />
      </svg>
      <span aria-hidden="true">{percent}%</span>
    </span>
  );
}
