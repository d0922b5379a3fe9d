import type { ComponentType } from 'react';
import style from './app-frame.module.css';

/** A page in its place under the top bar. `full` screens have all of the height and scroll within themselves. */
export function Screen({ Page, full = false }: { Page: ComponentType; full?: boolean | undefined }) {
  return (
    <div ref={full ? takeWholeHeight : undefined} className={full ? style.full : style.page}>
      <Page />
    </div>
  );
}

/** Its column is as high as the window then, and no higher. */
function takeWholeHeight(screen: HTMLElement | null) {
  const column = screen?.closest(`.${style.column}`);
  column?.toggleAttribute('data-whole', true);
  return () => void column?.toggleAttribute('data-whole', false);
}
