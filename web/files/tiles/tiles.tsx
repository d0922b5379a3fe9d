import type { ReactNode } from 'react';
import { classes } from '#web/foundation/look/classes.ts';
import style from './tiles.module.css';

type TilesProps = { count: number; label?: string; children: ReactNode };

/** Pictures and films side by side, as large as so many of them can be. */
export function Tiles({ count, label, children }: TilesProps) {
  const layout = [style.one, style.two][count - 1] ?? style.many;
  return (
    <div role={label && 'group'} aria-label={label} className={classes(style.tiles, layout)}>
      {children}
    </div>
  );
}
