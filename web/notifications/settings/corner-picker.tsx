/*
 * Draws four corner buttons as a radio group and names the chosen corner beside them. The parent
 * holds the value; clicks and arrow keys only report a new one. Just the chosen button is in the
 * tab order, and the arrow keys reach the others.
 */
import { type KeyboardEvent, useRef } from 'react';
import type { PopupCorner } from '#shared/vocabulary/notifications.ts';
import { type Word, wordKey } from '#shared/words.ts';
import { classes } from '#web/foundation/look/classes.ts';
import { translate } from '#web/foundation/words.ts';
import style from './corner-picker.module.css';

const NAMES: Record<PopupCorner, Word> = {
  'top-left': wordKey('Top left'),
  'top-right': wordKey('Top right'),
  'bottom-right': wordKey('Bottom right'),
  'bottom-left': wordKey('Bottom left'),
};

/** As the eye goes over them. */
const SPOTS: readonly PopupCorner[] = ['top-left', 'top-right', 'bottom-left', 'bottom-right'];

/**
 * Both axes walk the one list in SPOTS, forwards or backwards.
 */
const STEPS: Record<string, number> = { ArrowRight: 1, ArrowDown: 1, ArrowLeft: -1, ArrowUp: -1 };

type Props = { value: PopupCorner; onChange: (corner: PopupCorner) => void };

/** A small picture of the screen with a spot in each corner. */
export function CornerPicker({ value, onChange }: Props) {
  const group = useRef<HTMLDivElement>(null);
  const move = (event: KeyboardEvent) => {
    const step = STEPS[event.key];
    // Other keys, Tab among them, keep their usual effect.
    if (!step) return;
    event.preventDefault();
    // Adding the length keeps the remainder from going negative: ArrowLeft on top-left gives (0 -
    // 1 + 4) % 4 = 3, bottom-right, and ArrowRight from there gives (3 + 1 + 4) % 4 = 0.
    const place = (SPOTS.indexOf(value) + step + SPOTS.length) % SPOTS.length;
    const next = SPOTS[place];
    if (!next) return;
    onChange(next);
    // The index fits because the buttons are drawn in SPOTS order. A tabIndex of -1 still allows
    // focus from code.
    group.current?.querySelectorAll('button')[place]?.focus();
  };
  const label = translate('Where they appear');
  return (
    <div className={style.field}>
      <span className={style.label}>{label}</span>
      <div className={style.row}>
        {/* oxlint-disable-next-line jsx-a11y/interactive-supports-focus -- its chosen spot has the focus */}
        <div ref={group} role="radiogroup" aria-label={label} className={style.screen} onKeyDown={move}>
          {SPOTS.map((corner) => (
            <button
              key={corner}
              type="button"
              role="radio"
              aria-checked={corner === value}
              aria-label={translate(NAMES[corner])}
              title={translate(NAMES[corner])}
              tabIndex={corner === value ? 0 : -1}
              className={classes(...corner.split('-').map((side) => style[side]))}
              onClick={() => onChange(corner)}
            />
          ))}
        </div>
        <p>
          {translate(NAMES[value])}
          <small>{translate('Click a corner of the little screen to move them there.')}</small>
        </p>
      </div>
    </div>
  );
}
