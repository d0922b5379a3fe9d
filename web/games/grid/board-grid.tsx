import { type CSSProperties, type ReactNode, useRef } from 'react';
import { walkByArrow } from '#web/foundation/compose/walk-by-arrow.ts';
import { classes } from '#web/foundation/look/classes.ts';
import { useInSight } from '#web/foundation/ui/use-in-sight.ts';
import style from './board-grid.module.css';

export type BoardCell = {
  /** What it is and what lies there. Absent for what only decorates the board. */
  label?: string;
  /** What marks it besides, for whoever does not see it. */
  note?: string | undefined;
  /** Nothing to press, now or ever, such as a box that somebody has closed. */
  isStill?: boolean;
  /** Absent where it cannot be pressed now: it is still reached by keyboard, and read out. */
  onPress?: (() => void) | undefined;
  /** Picked up, to be put down elsewhere. */
  isPicked?: boolean;
  className?: string | undefined;
  content?: ReactNode;
};

type BoardGridProps = {
  label: string;
  /** Where the last move went, say: read out on coming to the board. */
  note?: string | undefined;
  columns: number;
  /** Width by height. Boards are square unless told otherwise. */
  ratio?: number;
  /** Asked once they are drawn: a page may hold dozens of boards that nobody looks at. */
  cells: () => readonly BoardCell[];
  className?: string | undefined;
  /** The widest it gets, in pixels. */
  widest?: number;
};

/** Twenty boards of 225 buttons would hold up the conversation that has them: what people said shows before. */
const NEAR = { ahead: '100%', once: true };

/**
 * The grid of every board, row by row. The keyboard stops at one cell and goes on with the arrow keys. Boards are the same in
 * every writing direction. The cells are drawn once the board comes near the screen; its place is there before.
 */
export function BoardGrid({ label, note, columns, ratio = 1, cells, className, widest }: BoardGridProps) {
  const ref = useRef<HTMLDivElement>(null);
  const isNear = useInSight(ref, NEAR);
  const shape = { '--columns': columns, '--ratio': ratio, '--widest': widest && `${widest}px` };
  return (
    // oxlint-disable-next-line jsx-a11y/no-static-element-interactions -- the keys are those of its cells
    <div
      ref={ref}
      role="group"
      aria-label={label}
      // oxlint-disable-next-line jsx-a11y/role-supports-aria-props -- every role has it, which the rule does not know yet
      aria-description={note}
      // What others do is told by the card's state, not cell by cell.
      aria-live="off"
      dir="ltr"
      className={classes(style.grid, className)}
      style={shape as CSSProperties}
      {...walkByArrow}
    >
      {isNear &&
        // oxlint-disable-next-line react/no-array-index-key -- a cell is known by its place
        cells().map((cell, place) => <Cell key={place} {...cell} />)}
    </div>
  );
}

function Cell({ label, note, isStill = false, onPress, isPicked, className, content }: BoardCell) {
  const look = classes(style.cell, className);
  if (label === undefined) return <span className={look}>{content}</span>;
  if (isStill) {
    return (
      <span role="img" aria-label={label} className={look}>
        {content}
      </span>
    );
  }
  return (
    <button
      type="button"
      aria-label={label}
      // oxlint-disable-next-line jsx-a11y/role-supports-aria-props -- every role has it, which the rule does not know yet
      aria-description={note}
      aria-pressed={isPicked}
      // Never `disabled`: whoever plays by keyboard would lose their place with every move.
      aria-disabled={!onPress || undefined}
      className={look}
      onClick={onPress}
    >
      {content}
    </button>
  );
}
