import type { ReactNode } from 'react';
import { classes } from '../look/classes.ts';
import tones from '../look/tones.module.css';
import style from './badge.module.css';

export type Tone = 'good' | 'warn' | 'bad' | Tint;
/** The tones without a meaning of their own, for people, categories and pictures. */
export type Tint = 'sky' | 'mint' | 'peach' | 'lilac' | 'lemon' | 'rose';

type BadgeProps = {
  /** Absent for what is over and concerns nobody. */
  tone?: Tone | undefined;
  dot?: boolean;
  /** Without the filled ground: for categories, beside which a state stands out. */
  quiet?: boolean | undefined;
  children: ReactNode;
};

export function Badge({ tone, dot = false, quiet = false, children }: BadgeProps) {
  return (
    <span className={classes(style.badge, tone ? tones[tone] : style.plain, quiet && style.quiet)}>
      {dot && <i />}
      {children}
    </span>
  );
}
