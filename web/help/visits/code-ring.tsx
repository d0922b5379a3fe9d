import { minutesText, useSecondsUntil } from '#web/foundation/countdown.tsx';
import { classes } from '#web/foundation/look/classes.ts';
import { translate } from '#web/foundation/words.ts';
import style from './visits.module.css';

const WIDTH = 8;

type CodeRingProps = {
  /** A moment of this device's clock. */
  until: number;
  /** How long the whole ring stands for. */
  totalMs: number;
  size?: number;
  label: string;
};

/** The time left, as a ring that gets shorter. */
export function CodeRing({ until, totalMs, size = 120, label }: CodeRingProps) {
  const left = useSecondsUntil(until);
  const radius = (size - WIDTH) / 2;
  const length = 2 * Math.PI * radius;
  const circle = { cx: size / 2, cy: size / 2, r: radius };
  const fraction = Math.min(1, (left * 1000) / totalMs);
  return (
    <div
      className={classes(style.ring, left === 0 && style.done)}
      style={{ inlineSize: size, blockSize: size }}
    >
      <svg viewBox={`0 0 ${size} ${size}`} aria-hidden="true">
        <circle {...circle} />
        {/* From the top, against the clock. */}
        <circle
          {...circle}
          strokeDasharray={length}
          strokeDashoffset={length * (1 - fraction)}
          transform={`rotate(-90 ${size / 2} ${size / 2}) translate(0 ${size}) scale(1 -1)`}
        />
      </svg>
      <span role="timer" aria-label={label}>
        {left === 0 ? translate('Ran out') : translate('{time} left', { time: minutesText(left) })}
      </span>
    </div>
  );
}
