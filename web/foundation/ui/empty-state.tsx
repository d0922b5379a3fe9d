import type { ReactNode } from 'react';
import { classes } from '../look/classes.ts';
import tones from '../look/tones.module.css';
import type { Tint } from './badge.tsx';
import style from './empty-state.module.css';

type EmptyStateProps = { title: ReactNode; text?: ReactNode; action?: ReactNode; tint?: Tint };

/** A place with nothing in it yet: what it is for, and one way forward. */
export function EmptyState({ title, text, action, tint = 'lemon' }: EmptyStateProps) {
  return (
    <div className={classes(style.empty, tones[tint])}>
      <div className={style.shapes} aria-hidden="true">
        <i />
        <i />
        <i />
      </div>
      <h2>{title}</h2>
      {text && <p>{text}</p>}
      {action && <div className={style.action}>{action}</div>}
    </div>
  );
}
