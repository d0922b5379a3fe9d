import { useEffect, useState, useSyncExternalStore } from 'react';
import { inEnglish } from '#shared/words.ts';
import text from '../look/text.module.css';
import { translate } from '../words.ts';
import style from './loading.module.css';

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

function followConnection(tell: () => void): () => void {
  addEventListener('online', tell);
  addEventListener('offline', tell);
  return () => {
    removeEventListener('online', tell);
    removeEventListener('offline', tell);
  };
}

/** What is quicker than this shows no placeholder, which would only flicker. */
const PATIENCE = 300;

/** The placeholder of lists and of screens that load on demand. */
export function SkeletonRows({ rows = 5, label }: { rows?: number; label?: string }) {
  const [shown, setShown] = useState(false);
  const isOnline = useSyncExternalStore(followConnection, () => navigator.onLine);
  useEffect(() => {
    const timer = setTimeout(() => setShown(true), PATIENCE);
    return () => clearTimeout(timer);
  }, []);
  return (
    <div role="status">
      <span className={text.hidden}>{label ?? translate('Loading…')}</span>
      {shown && !isOnline && (
        <p className={style.line}>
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
