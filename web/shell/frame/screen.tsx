import type { ComponentType } from 'react';
import style from './app-frame.module.css';

/** A page in its place under the top bar. `full` screens have all of the height and scroll within themselves. */
export function Screen({ Page, full = false }: { Page: ComponentType; full?: boolean | undefined }) {
  return (
    <div className={full ? style.full : style.page}>
      <Page />
    </div>
  );
}
