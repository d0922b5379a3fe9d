import type { ReactNode } from 'react';
import { classes } from '#web/foundation/look/classes.ts';
import style from './figure.module.css';

type Part = { moves?: string | false | undefined; children: ReactNode };

/**
 * One of the drawings that lie on top of each other. Hats reach out of it. What always moves is a layer as a whole, and
 * no part of a drawing: the browser need not draw it anew for each step.
 */
export const Layer = ({ moves, children }: Part) => (
  <span className={classes(style.layer, moves)}>
    <svg viewBox="0 0 200 200" aria-hidden="true" focusable="false">
      {children}
    </svg>
  </span>
);

/** A part of such a drawing. */
export const Group = ({ moves, children }: Part) => <g className={classes(moves)}>{children}</g>;
