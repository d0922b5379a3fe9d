/*
 * Draws one chess piece as an inline SVG. The letter of the piece does two jobs: lowercased, it
 * picks the body and the mark on top, and its case decides the colour. Each body ends with the
 * same foot, so the pieces stand on one base line.
 */
import type { ChessPiece as Piece } from '#shared/games/chess.ts';
import { classes } from '#web/foundation/look/classes.ts';
import style from './chess-piece.module.css';

/** Closed shapes that lie over each other, all drawn clockwise, so that they fill as one. */
const FOOT = 'M10.6 30.4h18.8c1.5 0 2.6 1.1 2.6 2.6v3H8v-3c0-1.5 1.1-2.6 2.6-2.6z';

/**
 * The keys are lowercase letters. FOOT can simply be joined to the end, because it starts with an
 * absolute M and so doesn't depend on where the path before it stopped.
 */
const shapes: Record<string, string> = {
  p: `M20 8a5.4 5.4 0 1 1-.01 0zM14 17.6h12v3H14zM16.8 19h6.4c.3 5 2 8.8 4.8 12H12c2.8-3.2 4.5-7 4.8-12z${FOOT}`,
  r: `M10.6 7h4.4v3.4h2.8V7h4.4v3.4H25V7h4.4v7.4L26.6 17H13.4l-2.8-2.6zM14.4 15.6h11.2L27 31H13z${FOOT}`,
  n: `M16.6 4.6l2.6 3.2c6.8 1 10.8 6.6 10.8 14 0 3.4-.4 6.4-1.2 9.2H12.4c0-4.8 2.2-7.2 4.6-9.4 1.4-1.3 2.2-2.4 2.4-3.8-1.8 1.1-3.8 1.6-5.8 1.6-1 1.5-2 2.8-3.6 2.8-1.8 0-3.4-1.4-3.4-3.2 0-1.3.7-2.3 1.5-3.5 1.6-2.4 2.5-3.7 3.4-6 .6-1.5 1.5-2.4 3-2.9z${FOOT}`,
  b: `M20 3.6a2.5 2.5 0 1 1-.01 0zM20 7c5.2 3.8 7.4 7.6 7.4 11 0 2.6-1.5 4.6-3.4 5.8h-8c-1.9-1.2-3.4-3.2-3.4-5.8 0-3.4 2.2-7.2 7.4-11zM13.8 23h12.4v3H13.8zM16 25h8c.4 2.4 1.4 4.4 3 6H13c1.6-1.6 2.6-3.6 3-6z${FOOT}`,
  q: `M7.6 11l5.8 7 .8-9.4 4 8.2L20 6.6l1.8 10.2 4-8.2.8 9.4 5.8-7-3.6 15.4H11.2zM12 25h16l-.8 6H12.8zM7.4 8.8a2 2 0 1 1-.01 0zM14 6.2a2 2 0 1 1-.01 0zM20 4a2 2 0 1 1-.01 0zM26 6.2a2 2 0 1 1-.01 0zM32.6 8.8a2 2 0 1 1-.01 0z${FOOT}`,
  k: `M18.6 3h2.8v2.6H24v2.8h-2.6v4h-2.8v-4H16V5.6h2.6zM20 13.4c1.8-2.4 4.2-3.4 6.6-3.4 3.8 0 6.4 2.8 6.4 6.3 0 4-3.2 6.7-4.6 10.1H11.6C10.2 23 7 20.3 7 16.3 7 12.8 9.6 10 13.4 10c2.4 0 4.8 1 6.6 3.4zM12 25h16l-.8 6H12.8z${FOOT}`,
};

/** What is drawn on top, in the other colour. */
const details: Record<string, string> = {
  n: 'M14.4 12.6v.01',
  b: 'M20 11.6v6M17 14.6h6',
  r: 'M14.2 17.4h11.6',
  q: 'M12.6 26.4h14.8',
  k: 'M12.6 26.4h14.8',
};

/** The same on every system, and with a body in both colours. */
export function ChessPiece({ piece }: { piece: Piece }) {
  // A letter that lowercasing leaves unchanged is black: 'n' equals 'n', while 'N' becomes 'n' and
  // differs, so it is white.
  const kind = piece.toLowerCase();
  // A pawn has no entry in details, so its second path is left out.
  return (
    <svg viewBox="0 0 40 40" className={classes(style.piece, piece === kind ? style.black : style.white)}>
      <path d={shapes[kind]} />
      {details[kind] && <path d={details[kind]} className={style.detail} />}
    </svg>
  );
}
