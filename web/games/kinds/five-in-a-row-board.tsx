/*
 * Draws the 15 by 15 five-in-a-row board and sends the cell that is pressed. A sent move is laid
 * onto a copy of the board first, and the last stone, the winning line and the motion are all
 * taken from that copy.
 */
import { findFiveInARow } from '#shared/games/boards.ts';
import { classes } from '#web/foundation/look/classes.ts';
import { translate } from '#web/foundation/words.ts';
import { BoardGrid } from '../grid/board-grid.tsx';
import { useBefore } from '../grid/use-before.ts';
import { activeSeat, type BoardProps } from './board-props.ts';
import { Disc } from './disc.tsx';
import style from './five-in-a-row-board.module.css';

const SIZE = 15;

export function FiveInARowBoard({ board, sent, onMove, ...given }: BoardProps<'five'>) {
  const { me } = given;
  // with() copies the array, so the given board stays untouched. A watcher has no seat to place a
  // stone for and sees the board as it is.
  const shown = sent && me !== null ? { board: board.board.with(sent.cell, me), last: sent.cell } : board;
  const { before } = useBefore(shown.board);
  // Working on the shown board marks a winning line as soon as the move is sent.
  const won = findFiveInARow(shown);
  const isActive = activeSeat(given) !== null;
  // Cells count along the rows from 0: cell 37 is row 3, column 8.
  const { last } = shown;
  return (
    <BoardGrid
      label={translate('Board|game')}
      note={
        last === null
          ? undefined
          : translate('Last stone: row {row}, column {col}', {
              row: Math.floor(last / SIZE) + 1,
              col: (last % SIZE) + 1,
            })
      }
      columns={SIZE}
      className={style.board}
      cells={() =>
        shown.board.map((seat, cell) => ({
          label: translate('Row {row}, column {col}, {state}', {
            row: Math.floor(cell / SIZE) + 1,
            col: (cell % SIZE) + 1,
            state: [translate('black'), translate('white')][seat ?? -1] ?? translate('empty'),
          }),
          className: classes(cell === last && style.last, won.includes(cell) && style.won),
          onPress: isActive && seat === null ? () => onMove({ cell }) : undefined,
          content: seat !== null && (
            <Disc
              look="pieces"
              seat={seat}
              isSent={sent?.cell === cell}
              motion={before && before[cell] === null ? 'comes' : undefined}
            />
          ),
        }))
      }
    />
  );
}
