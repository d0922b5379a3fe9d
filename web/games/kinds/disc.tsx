import type { CSSProperties } from 'react';
import type { Seat } from '#shared/games/game-rules.ts';
import { classes } from '#web/foundation/look/classes.ts';
import style from './disc.module.css';

type DiscProps = {
  /** In the seats' own colours, or in the dark and light of draughts. */
  look: 'seats' | 'pieces';
  seat: Seat;
  /** It is on its way. */
  isSent?: boolean;
  /** How it comes: it grows, turns over from the other side, or falls from so many rows above. */
  motion?: 'comes' | 'turns' | 'falls' | undefined;
  rows?: number;
  className?: string | undefined;
};

/** A round piece. The second seat's has a ring, so that nobody needs to see colours. */
export const Disc = ({ look, seat, isSent = false, motion, rows, className }: DiscProps) => (
  <span
    className={classes(
      style.disc,
      style[`${look}${seat}`],
      isSent && style.sent,
      motion && style[motion],
      className,
    )}
    style={rows === undefined ? undefined : ({ '--rows': rows } as CSSProperties)}
  />
);
