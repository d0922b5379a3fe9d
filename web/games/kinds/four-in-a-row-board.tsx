/*
 * Draws the four-in-a-row board as seven tall cells, one for each column, because a move names
 * only a column. A sent move is run through the game's own rules first, so the disc is seen where
 * it lands.
 */
import { fourInARowLine, fourInARowRules } from '#shared/games/four-in-a-row.ts';
import { classes } from '#web/foundation/look/classes.ts';
import { translate } from '#web/foundation/words.ts';
import { BoardGrid } from '../grid/board-grid.tsx';
import { useBefore } from '../grid/use-before.ts';
import { activeSeat, type BoardProps, shownNames } from './board-props.ts';
import { Disc } from './disc.tsx';
import style from './four-in-a-row-board.module.css';

const COLUMNS = [0, 1, 2, 3, 4, 5, 6];
/**
 * Row 0 of the grid is the bottom one, while the page is filled from the top.
 */
const FROM_THE_TOP = [5, 4, 3, 2, 1, 0];

export function FourInARowBoard({ board, sent, onMove, ...given }: BoardProps<'four'>) {
  const { me, canMove } = given;
  const shown = sent && me !== null ? fourInARowRules.apply(board, sent, me) : board;
  const { before, changes } = useBefore(shown.grid);
  const won = fourInARowLine(shown)?.cells ?? [];
  // Legal columns come from the given board, not the shown one; isActive below must also hold
  // before a column can be pressed.
  const legal = me !== null && canMove ? fourInARowRules.legalMoves(board, me).map(({ col }) => col) : [];
  const isActive = activeSeat(given) !== null;
  const names = shownNames(given);
  /** Whose discs lie there, for whoever does not see them. */
  const discsIn = (col: number) => {
    // Reads the rows upwards and skips the empty ones, so the names come out from the bottom.
    const discs = shown.grid.flatMap((row) => {
      const seat = row[col] ?? null;
      return seat === null ? [] : names[seat];
    });
    return discs.length === 0
      ? translate('empty')
      : translate('From the bottom: {discs}', { discs: discs.join(', ') });
  };
  return (
    <BoardGrid
      label={translate('Board|game')}
      columns={7}
      ratio={7 / 6}
      widest={364}
      className={style.board}
      cells={() =>
        COLUMNS.map((col) => ({
          label: translate('Column {n}', { n: col + 1 }),
          note: discsIn(col),
          className: style.column,
          onPress: isActive && legal.includes(col) ? () => onMove({ col }) : undefined,
          content: FROM_THE_TOP.map((row) => {
            // Winning cells are numbered row * 7 + col, so row 2, column 3 is 17. A disc falls 6 -
            // row rows: 6 for the bottom row and 1 for the top.
            const seat = shown.grid[row]?.[col] ?? null;
            // Only a disc that wasn't there before falls. This also keeps older discs in the same
            // column from looking sent.
            const isNew = before !== undefined && before[row]?.[col] === null;
            return (
              <span key={row} className={classes(style.hole, won.includes(row * 7 + col) && style.won)}>
                {seat !== null && (
                  <Disc
                    key={isNew ? changes : undefined}
                    look="seats"
                    seat={seat}
                    isSent={sent?.col === col && isNew}
                    motion={isNew ? 'falls' : undefined}
                    rows={6 - row}
                  />
                )}
              </span>
            );
          }),
        }))
      }
    />
  );
}
