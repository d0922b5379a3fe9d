import type { ReactNode } from 'react';
import { classes } from '../look/classes.ts';
import tones from '../look/tones.module.css';
import type { Tint } from './badge.tsx';
import style from './empty-state.module.css';

type EmptyStateProps = {
  title: ReactNode;
  text?: ReactNode;
  action?: ReactNode;
  tint?: Tint;
  /** When there is nothing else on the screen, its title is the screen's heading. */
  isScreen?: boolean;
};

/** A place with nothing in it yet: what it is for, and one way forward. */
export function EmptyState({ title, text, action, tint = 'lemon', isScreen = false }: EmptyStateProps) {
  return (
    <div className={classes(style.empty, tones[tint])}>
      <div className={style.shapes} aria-hidden="true">
        <i />
        <i />
        <i />
      </div>
      {isScreen ? <h1 tabIndex={-1}>{title}</h1> : <h2>{title}</h2>}
      {text && <p>{text}</p>}
      {action && <div className={style.action}>{action}</div>}
    </div>
  );
}
