/*
 * Draws a square number puzzle whose boxed groups of cells each carry a clue to meet. Digits typed
 * in the grid and digits tapped below it end in the same local function, which sends a move and
 * changes nothing on screen itself. The values shown are read from the view alone, and the
 * selected cell is the only local state. Once the view holds a solution, it takes the place of the
 * player's grid and input is off.
 */
import { useState } from 'react';
import type { Cage } from '#shared/records/group-games.ts';
import { classes } from '#web/foundation/look/classes.ts';
import { translate } from '#web/foundation/words.ts';
import type { BoardProps } from '../board-props.ts';
import style from './puzzle.module.css';
import { PuzzleGrid } from './puzzle-grid.tsx';
import { NumberKeys, PuzzleHelp, PuzzleOthers, PuzzleStatus } from './puzzle-parts.tsx';

/**
 * Caps the width by the size of the puzzle: a 4 x 4 grid gets 4 * 48 = 192 as its widest.
 */
const CELL_PX = 48;

/**
 * With '=' there is nothing to work out, so the bare number is the clue, such as "5". Any other
 * sign follows its target, as in "7 +".
 */
const clueOf = ({ op, target }: Cage): string => (op === '=' ? String(target) : `${target} ${op}`);

/** Every boxed group reaches its target. */
export function CageSumsBoard({ view, me, canMove, isOver, names, send }: BoardProps<'cages'>) {
  const { size, cages, grid, solution, done, hintsLeft, others } = view;
  const [selected, select] = useState<number | null>(null);
  // Being solved and having the solution shown both end input, even while `canMove` is still true.
  const isOn = canMove && !done && !solution;
  const cageAt = (cell: number) => cages.find(({ cells }) => cells.includes(cell));

  function type(cell: number, value: number) {
    // A value of 0 empties the cell. The promise is dropped on purpose with `void`, so nothing
    // here waits for the move to arrive.
    if (isOn) void send({ type: 'set', cell, value });
  }
  return (
    <div className={style.puzzle}>
      <PuzzleStatus kind={`${size} x ${size}`} view={view} isWatching={me === null} />
      <PuzzleGrid
        label={translate('Cage Sums grid')}
        side={size}
        selected={selected}
        isOn={isOn}
        widest={size * CELL_PX}
        onSelect={select}
        onType={type}
        cells={Array.from({ length: size * size }, (_, cell) => {
          const cage = cageAt(cell);
          // Cells count row by row, so the lowest number in a cage is its topmost row's leftmost
          // cell. Only that one writes the clue: in a cage of 5, 6 and 9 it is cell 5.
          const clue = cage && Math.min(...cage.cells) === cell ? clueOf(cage) : null;
          // The solution wins over the player's grid, and with neither there the cell reads 0,
          // which is empty.
          const value = (solution ?? grid)?.[cell] ?? 0;
          // Lines are drawn at the top and left only, so a border between two cages is not drawn
          // twice. The tests beside it keep to real neighbours: at size 4, cell 4 starts the
          // second row and has cell 0 above it but nothing to its left.
          const isEdge = (neighbour: number) => !cage?.cells.includes(neighbour);
          return {
            value,
            label: labelOf({ row: Math.floor(cell / size) + 1, column: (cell % size) + 1 }, value, clue),
            className: classes(
              solution ? style.given : style.own,
              style.caged,
              cell >= size && isEdge(cell - size) && style.cageTop,
              cell % size > 0 && isEdge(cell - 1) && style.cageLeft,
            ),
            extra: clue && (
              <span aria-hidden="true" className={style.clue}>
                {clue}
              </span>
            ),
          };
        })}
      />
      {me !== null && !isOver && (
        <>
          <p className={style.rule}>{translate('Each row and column holds every number once.')}</p>
          <NumberKeys
            side={size}
            isOn={isOn && selected !== null}
            onType={(digit) => selected !== null && type(selected, digit)}
          />
          <PuzzleHelp hintsLeft={hintsLeft} isOn={isOn} onHelp={(move) => void send(move)} />
        </>
      )}
      <PuzzleOthers
        others={others}
        names={names}
        textOf={(progress, done) => {
          // The total depends on the size, so it is added here: 16 cells for a side of 4.
          const values = { ...progress, total: size * size };
          return done
            ? translate('{name}: {filled} of {total} filled, solved', values)
            : translate('{name}: {filled} of {total} filled', values);
        }}
      />
    </div>
  );
}

/**
 * Each case is a whole sentence, so a translation can order its words freely. `place` counts from
 * 1: at size 4, cell 6 is row 2, column 3.
 */
function labelOf(place: { row: number; column: number }, value: number, clue: string | null): string {
  if (clue === null) {
    return value === 0
      ? translate('Row {row}, column {column}, empty', place)
      : translate('Row {row}, column {column}, {value}', { ...place, value });
  }
  return value === 0
    ? translate('Row {row}, column {column}, empty, cage {clue}', { ...place, clue })
    : translate('Row {row}, column {column}, {value}, cage {clue}', { ...place, value, clue });
}
