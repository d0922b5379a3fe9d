/*
 * Draws one round of the call's controls as a button: the full label goes to screen readers and
 * the tooltip, while the short word is hidden from them so it isn't read twice.
 */
import type { ReactNode } from 'react';
import { classes } from '#web/foundation/look/classes.ts';
import style from './call-keys.module.css';

export type CallKeyProps = {
  label: string;
  /** Under the key. */
  word: string;
  /**
   * Left undefined, the button has no `aria-pressed` and is announced as a plain action, not a
   * switch.
   */
  pressed?: boolean;
  tone?: 'end' | 'accept';
  icon: ReactNode;
  onPress: () => void;
};

export function CallKey({ label, word, pressed, tone, icon, onPress }: CallKeyProps) {
  return (
    <button
      type="button"
      aria-label={label}
      title={label}
      aria-pressed={pressed}
      className={classes(style.key, tone && style[tone])}
      onClick={onPress}
    >
      <span>{icon}</span>
      <small aria-hidden="true">{word}</small>
    </button>
  );
}
