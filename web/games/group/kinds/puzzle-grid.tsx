/*
 * Turns a flat list of cells into a square grid that can be filled from the keyboard. Focus and
 * key events bubble up to one wrapper, which works out the cell from the button they came from and
 * reports it through `onSelect` or `onType`. Selection and values belong to the caller, so a key
 * press shows only after new props arrive.
 */
import type { FocusEvent, KeyboardEvent, ReactNode } from 'react';
import { classes } from '#web/foundation/look/classes.ts';
import { BoardGrid } from '../../grid/board-grid.tsx';
import style from './puzzle.module.css';

type PuzzleCell = {
  /** 0 is empty. */
  value: number;
  /** What somebody pencilled into an empty cell. */
  marks?: readonly number[] | undefined;
  label: string;
  className?: string | undefined;
  /**
   * Drawn next to the value or the marks, not in place of them.
   */
  extra?: ReactNode;
};

type PuzzleGridProps = {
  label: string;
  side: number;
  cells: readonly PuzzleCell[];
  selected: number | null;
  isOn: boolean;
  widest?: number;
  onSelect: (cell: number) => void;
  /** 0 empties the cell. */
  onType: (cell: number, digit: number) => void;
};

/**
 * Serves both to recognise a typed digit and to lay out the nine places for marks.
 */
const DIGITS = [1, 2, 3, 4, 5, 6, 7, 8, 9];
const EMPTYING = ['Backspace', 'Delete', '0'];

/** A square of numbers, filled by keyboard or with the keys below it. Whoever moves on by arrow selects as they go. */
export function PuzzleGrid({
  label,
  side,
  cells,
  selected,
  isOn,
  widest,
  onSelect,
  onType,
}: PuzzleGridProps) {
  // The cell number is the button's place among all buttons inside the wrapper. This holds only
  // while each cell is one button, in order, with no other button among them. Anything else that
  // has focus gives -1.
  const cellOf = ({ currentTarget, target }: FocusEvent<HTMLElement> | KeyboardEvent<HTMLElement>) =>
    [...currentTarget.querySelectorAll('button')].indexOf(target as HTMLButtonElement);

  function type(event: KeyboardEvent<HTMLElement>) {
    const cell = cellOf(event);
    // "7" becomes 7, while "a" turns into NaN, is not found and becomes 0. So 0 can mean emptying
    // or no digit at all, and the check below asks `EMPTYING` again to tell them apart.
    const digit = EMPTYING.includes(event.key) ? 0 : DIGITS.indexOf(Number(event.key)) + 1;
    // Shortcuts such as Ctrl+1 are left to the browser.
    const isHeld = event.ctrlKey || event.metaKey || event.altKey;
    // Leaving before `preventDefault` keeps Tab and the arrows working. A digit above the side is
    // ignored, such as 5 in a grid of 4.
    if (!isOn || cell === -1 || isHeld || (digit === 0 && !EMPTYING.includes(event.key)) || digit > side)
      return;
    event.preventDefault();
    onType(cell, digit);
  }
  return (
    // oxlint-disable-next-line jsx-a11y/no-static-element-interactions -- the keys are those of its cells
    <div
      onFocus={(event) => {
        // Selection follows focus even when the grid is off, so one can still walk through a
        // finished puzzle.
        const cell = cellOf(event);
        if (cell !== -1) onSelect(cell);
      }}
      onKeyDown={type}
    >
      <BoardGrid
        label={label}
        columns={side}
        {...(widest !== undefined && { widest })}
        className={style.grid}
        cells={() =>
          cells.map(({ value, marks = [], label, className, extra }, cell) => ({
            label,
            isPicked: cell === selected,
            onPress: isOn ? () => onSelect(cell) : undefined,
            className: classes(style.cell, className),
            content: (
              <>
                {value > 0 ? value : marks.length > 0 && <Marks marks={marks} />}
                {extra}
              </>
            ),
          }))
        }
      />
    </div>
  );
}

/**
 * Every digit keeps its own place, filled or not, so marks do not shift when one is added or
 * removed.
 */
const Marks = ({ marks }: { marks: readonly number[] }) => (
  <span aria-hidden="true" className={style.marks}>
    {DIGITS.map((digit) => (
      <span key={digit}>{marks.includes(digit) && digit}</span>
    ))}
  </span>
);
