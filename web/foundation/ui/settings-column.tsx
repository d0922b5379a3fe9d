import { type ReactNode, useEffect, useState } from 'react';
import { classes } from '../look/classes.ts';
import panel from '../look/panel.module.css';
import { appQueryCache } from '../query-cache.ts';
import style from './settings-column.module.css';

/** Answers mostly come sooner. What takes longer shows its own placeholder. */
const LONGEST_WAIT_MS = 500;

/** A panel that has its first answer may ask for more. */
const NEXT_MS = 30;

/** Whether something on the screen waits for its first answer. */
const isAwaiting = () =>
  appQueryCache.isFetching({
    type: 'active',
    predicate: ({ state }) => state.data === undefined && state.fetchFailureCount === 0,
  }) > 0;

/**
 * The panels of a page under Settings. They read different things of the server, and show together once it has answered: one
 * after another, each would push the next one down.
 */
export function SettingsColumn({ children }: { children: ReactNode }) {
  const [isShown, setShown] = useState(false);
  useEffect(() => {
    const show = () => setShown(true);
    if (!isAwaiting()) {
      show();
      return undefined;
    }
    let next: ReturnType<typeof setTimeout>;
    const look = () => {
      clearTimeout(next);
      if (!isAwaiting()) next = setTimeout(() => !isAwaiting() && show(), NEXT_MS);
    };
    const latest = setTimeout(show, LONGEST_WAIT_MS);
    // Other events come while something is drawn.
    const forget = appQueryCache.getQueryCache().subscribe(({ type }) => type === 'updated' && look());
    return () => {
      clearTimeout(next);
      clearTimeout(latest);
      forget();
    };
  }, []);
  return <div className={classes(panel.column, !isShown && style.coming)}>{children}</div>;
}
