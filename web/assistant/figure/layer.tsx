import type { ReactNode } from 'react';
import { classes } from '#web/foundation/look/classes.ts';
import style from './figure.module.css';

/**
 * One of the drawings that lie on top of each other. Hats reach out of it. What always moves is a layer as a whole, and
 * no part of a drawing: the browser need not draw it anew for each step.
 */
export const Layer = ({ moves, children }: { moves?: string | false | undefined; children: ReactNode }) => (
  <span className={classes(style.layer, moves)}>
    <svg viewBox="0 0 200 200" aria-hidden="true" focusable="false">
      {children}
    </svg>
  </span>
);
