import type { CSSProperties, ReactNode } from 'react';
import { classes } from '#web/foundation/look/classes.ts';
import style from './gliding.module.css';

type GlidingProps = {
  /** The place on the board, and where the piece stood before its last move. */
  place: number;
  from: number | undefined;
  columns: number;
  isSent?: boolean;
  children: ReactNode;
};

/** A piece as large as its square, which comes from the square where it stood before. */
export function Gliding({ place, from, columns, isSent = false, children }: GlidingProps) {
  const way = from !== undefined && {
    '--dx': (from % columns) - (place % columns),
    '--dy': Math.floor(from / columns) - Math.floor(place / columns),
  };
  return (
    <span
      className={classes(style.piece, way && style.glides, isSent && style.sent)}
      style={way ? (way as CSSProperties) : undefined}
    >
      {children}
    </span>
  );
}

/** By the squares on which pieces have arrived: where each came from. */
export function movesBetween<Piece extends string>(
  before: readonly (Piece | null)[] | undefined,
  now: readonly (Piece | null)[],
  isSameSide: (piece: Piece, other: Piece) => boolean,
): ReadonlyMap<number, number> {
  const moves = new Map<number, number>();
  if (!before) return moves;
  const changed = [...now.keys()].filter((square) => now[square] !== before[square]);
  for (const to of changed) {
    const piece = now[to];
    if (!piece) continue;
    const left = changed.filter((square) => {
      const was = before[square];
      return square !== to && was && isSameSide(was, piece) && ![...moves.values()].includes(square);
    });
    // Two may move at once, and one may become another piece on the way.
    const from = left.find((square) => before[square] === piece) ?? left[0];
    if (from !== undefined) moves.set(to, from);
  }
  return moves;
}
