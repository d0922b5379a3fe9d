import type { ReactNode } from 'react';
import style from './figure.module.css';

/** One of the drawings that lie on top of each other. Hats reach out of it. */
export const Layer = ({ lockedPiece = false, children }: { lockedPiece?: boolean; children: ReactNode }) => (
  <svg
    viewBox="0 0 200 200"
    aria-hidden="true"
    focusable="false"
    className={lockedPiece ? `${style.layer} ${style.locked}` : style.layer}
  >
    {children}
  </svg>
);
