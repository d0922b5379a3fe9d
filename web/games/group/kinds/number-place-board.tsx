/*
 * Draws a nine by nine number puzzle with fixed givens, the player's own digits and pencil marks.
 * Digits from the keyboard and from the number keys meet in one local function, which either
 * changes a mark on this screen or sends the digit as a move. Selection, pencil mode and marks are
 * local state, whereas the digits themselves come from the view. A solution in the view replaces
 * all of them and ends input.
 */
import { useState } from 'react';
import { classes } from '#web/foundation/look/classes.ts';
import { translate } from '#web/foundation/words.ts';
import type { BoardProps } from '../board-props.ts';
import { difficultyNames } from '../group-words.ts';
import style from './puzzle.module.css';
import { PuzzleGrid } from './puzzle-grid.tsx';
import { NumberKeys, PuzzleHelp, PuzzleOthers, PuzzleStatus } from './puzzle-parts.tsx';

const SIDE = 9;
/**
 * Cells run from 0 to 80, row by row, so cell 40 is the middle one. Counted from 0, columns 2 and
 * 5 and rows 2 and 5 end a box inside the grid, which is what the two class tests below look for.
 */
const CELLS = Array.from({ length: SIDE * SIDE }, (_, cell) => cell);

/**
 * Pencil marks by cell number. They are not sent with any move, so they last only as long as this
 * board is mounted.
 */
type Marks = Readonly<Record<number, readonly number[]>>;

/**
 * A second press takes a mark away: [2, 5] with 3 becomes [2, 3, 5], and with 5 then [2, 3]. The
 * result is a new array either way, so the marks held in state are not altered.
 */
const withMark = (marks: readonly number[] = [], digit: number): number[] =>
  marks.includes(digit) ? marks.filter((one) => one !== digit) : [...marks, digit].toSorted((a, b) => a - b);

/** Every row, column and box holds 1 to 9. */
export function NumberPlaceBoard({ view, me, canMove, isOver, names, send }: BoardProps<'place'>) {
  const { givens, grid, solution, done, difficulty, hintsLeft, others } = view;
  const [selected, select] = useState<number | null>(null);
  const [isPencil, setPencil] = useState(false);
  const [marks, setMarks] = useState<Marks>({});
  const isOn = canMove && !done && !solution;
  const isGiven = (cell: number) => (givens[cell] ?? 0) > 0;
  // `||` matters between grid and givens: a 0 in the grid has to fall through to the given, where
  // `??` would stop at it. A cell with 0 in the grid and 7 in the givens shows 7.
  const valueOf = (cell: number) => (solution ? solution[cell] : grid?.[cell] || givens[cell]) ?? 0;

  function type(cell: number, digit: number) {
    // The grid passes on typed digits without knowing about givens, so they are turned away here.
    // The number keys are switched off for a given cell, but the keyboard is not.
    if (!isOn || isGiven(cell)) return;
    // A 0 goes past this branch even in pencil mode, so clearing works the same in both modes.
    if (isPencil && digit > 0) {
      // A cell that shows a digit takes no marks, and the press is dropped rather than written as
      // a digit.
      if (valueOf(cell) === 0) setMarks({ ...marks, [cell]: withMark(marks[cell], digit) });
      return;
    }
    // Writing or clearing a cell drops its marks, so old ones do not reappear once the cell is
    // empty again.
    setMarks({ ...marks, [cell]: [] });
    void send({ type: 'set', cell, value: digit });
  }
  return (
    <div className={style.puzzle}>
      <PuzzleStatus kind={translate(difficultyNames[difficulty])} view={view} isWatching={me === null} />
      <PuzzleGrid
        label={translate('Number Place grid')}
        side={SIDE}
        selected={selected}
        isOn={isOn}
        onSelect={select}
        onType={type}
        cells={CELLS.map((cell) => ({
          value: valueOf(cell),
          marks: marks[cell],
          label: labelOf(cell, valueOf(cell), isGiven(cell)),
          className: classes(
            solution || isGiven(cell) ? style.given : style.own,
            [2, 5].includes(cell % SIDE) && style.boxEnd,
            [2, 5].includes(Math.floor(cell / SIDE)) && style.boxFoot,
          ),
        }))}
      />
      {me !== null && !isOver && (
        <>
          <NumberKeys
            side={SIDE}
            isOn={isOn && selected !== null && !isGiven(selected)}
            isPencil={isPencil}
            canPencil={isOn}
            onType={(digit) => selected !== null && type(selected, digit)}
            onPencil={() => setPencil(!isPencil)}
          />
          <PuzzleHelp hintsLeft={hintsLeft} isOn={isOn} onHelp={(move) => void send(move)} />
        </>
      )}
      <PuzzleOthers
        others={others}
        names={names}
        textOf={(progress, done) =>
          done
            ? translate('{name}: {filled} of 81 filled, solved', progress)
            : translate('{name}: {filled} of 81 filled', progress)
        }
      />
    </div>
  );
}

/**
 * Row and column are read out from 1: cell 40 is row 5, column 5. The word "given" tells a
 * listener which cells cannot be changed.
 */
function labelOf(cell: number, value: number, isGiven: boolean): string {
  const place = { row: Math.floor(cell / SIDE) + 1, column: (cell % SIDE) + 1 };
  if (value === 0) {
    return isGiven
      ? translate('Row {row}, column {column}, empty, given', place)
      : translate('Row {row}, column {column}, empty', place);
  }
  return isGiven
    ? translate('Row {row}, column {column}, {value}, given', { ...place, value })
    : translate('Row {row}, column {column}, {value}', { ...place, value });
}
