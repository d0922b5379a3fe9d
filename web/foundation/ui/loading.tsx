/*
 * Shows that something is still loading, in forms that hold back for a while so that quick loads
 * do not flicker. `useIsSlow` is the shared clock: it starts when a component mounts, and what
 * loads in time unmounts the component before anything shows.
 */
import { useEffect, useState } from 'react';
import { inEnglish } from '#shared/words.ts';
import { classes } from '../look/classes.ts';
import text from '../look/text.module.css';
import { useIsOnline } from '../online.ts';
import { translate } from '../words.ts';
import style from './loading.module.css';
import { OverEverything, showOverEverything } from './over-everything.tsx';

export function Spinner() {
  return <span className={style.spinner} aria-hidden="true" />;
}

export function Loading({ label = inEnglish('Loading…') }: { label?: string }) {
  return (
    <p role="status" className={style.line}>
      <Spinner />
      {label}
    </p>
  );
}

/** What is quicker than this shows no placeholder, which would only flicker. */
const PATIENCE = 300;

/**
 * Turns true once and stays so until the component unmounts. The cleanup stops the timer, so
 * nothing is set after that.
 */
function useIsSlow(patience: number): boolean {
  const [isSlow, setSlow] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setSlow(true), patience);
    return () => clearTimeout(timer);
  }, [patience]);
  return isSlow;
}

/** While a dialog that somebody asked for is on its way over a slow line. */
export function SlowOpening() {
  // Nothing is rendered for the first 600 ms, twice as long as for the rows.
  return (
    useIsSlow(2 * PATIENCE) && (
      <OverEverything>
        <div ref={showOverEverything} popover="manual" className={style.opening}>
          <Loading label={translate('Loading…')} />
        </div>
      </OverEverything>
    )
  );
}

/** The placeholder of lists and of screens that load on demand. */
export function SkeletonRows({ rows = 5, label }: { rows?: number; label?: string }) {
  const shown = useIsSlow(PATIENCE);
  const isOnline = useIsOnline();
  // The label is in the status from the first render; the rows and the offline line come after the
  // wait. The first bar of each row is 55 to 89 % wide, by row number: 55, 72, 89, 71, 88 for the
  // default five, the same at every render.
  return (
    <div role="status">
      <span className={text.hidden}>{label ?? translate('Loading…')}</span>
      {shown && !isOnline && (
        <p className={classes(style.line, style.offline)}>
          {translate('You are offline. This loads as soon as the connection is back.')}
        </p>
      )}
      {shown &&
        Array.from({ length: rows }, (_, row) => (
          <div key={row} className={style.row} aria-hidden="true">
            <i />
            <span>
              <i style={{ inlineSize: `${55 + ((row * 17) % 35)}%` }} />
              <i />
            </span>
          </div>
        ))}
    </div>
  );
}
