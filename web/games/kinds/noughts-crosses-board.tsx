/*
 * Draws the three by three grid, with the player's own mark in place while the move is still on
 * its way. That provisional grid, not the board as given, feeds the winning line, the empty
 * squares and the comparison that finds new marks.
 */
import { type XoMark, xoWinningLine } from '#shared/games/boards.ts';
import { classes } from '#web/foundation/look/classes.ts';
import { translate } from '#web/foundation/words.ts';
import { BoardGrid } from '../grid/board-grid.tsx';
import { useBefore } from '../grid/use-before.ts';
import { activeSeat, type BoardProps } from './board-props.ts';
import style from './noughts-crosses-board.module.css';

/**
 * Indexed by seat: seat 0 plays X, seat 1 plays O.
 */
const marks = ['X', 'O'] as const;

export function NoughtsCrossesBoard({ board, sent, onMove, ...given }: BoardProps<'xo'>) {
  const { me } = given;
  // `with` returns a copy, so the board that was passed in stays as it is.
  const cells = sent && me !== null ? board.cells.with(sent.cell, marks[me]) : board.cells;
  // Given the cells as drawn, so a mark counts as new against what was on the screen before.
  const { before } = useBefore(cells);
  const line = xoWinningLine(cells);
  const isActive = activeSeat(given) !== null;
  return (
    <BoardGrid
      label={translate('Board|game')}
      columns={3}
      widest={264}
      className={style.board}
      cells={() =>
        cells.map((mark, cell) => ({
          label: translate('Square {n}, {mark}', { n: cell + 1, mark: mark || translate('empty') }),
          className: classes(line.includes(cell) && style.won),
          onPress: isActive && !mark ? () => onMove({ cell }) : undefined,
          content: mark && (
            <Mark mark={mark} isNew={before !== undefined && !before[cell]} isSent={sent?.cell === cell} />
          ),
        }))
      }
    />
  );
}

type MarkProps = { mark: XoMark; isNew: boolean; isSent: boolean };

const Mark = ({ mark, isNew, isSent }: MarkProps) => (
  <svg
    viewBox="0 0 24 24"
    className={classes(
      style.mark,
      mark === 'X' ? style.cross : style.nought,
      isNew && style.comes,
      isSent && style.sent,
    )}
  >
    {mark === 'X' ? <path d="M5 5 19 19M19 5 5 19" /> : <circle cx="12" cy="12" r="7.5" />}
  </svg>
);
