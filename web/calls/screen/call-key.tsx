import type { ReactNode } from 'react';
import { classes } from '#web/foundation/look/classes.ts';
import style from './call-keys.module.css';

export type CallKeyProps = {
  label: string;
  /** Under the key. */
  word: string;
  pressed?: boolean;
  tone?: 'end' | 'accept';
  icon: ReactNode;
  autoFocus?: boolean;
  onPress: () => void;
};

export function CallKey({ label, word, pressed, tone, icon, autoFocus, onPress }: CallKeyProps) {
  return (
    <button
      type="button"
      aria-label={label}
      title={label}
      aria-pressed={pressed}
      className={classes(style.key, tone && style[tone])}
      // oxlint-disable-next-line jsx-a11y/no-autofocus -- whoever is called wants to answer
      autoFocus={autoFocus}
      onClick={onPress}
    >
      <span>{icon}</span>
      <small aria-hidden="true">{word}</small>
    </button>
  );
}
