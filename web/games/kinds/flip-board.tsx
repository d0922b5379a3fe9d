/*
 * Draws the disc-flipping board, the count of both colours and, when it is needed, a button to
 * pass. A placed disc and the discs it turns are shown as soon as the move is sent. Legal cells,
 * motion and count are all worked out from that shown position.
 */
import { countFlipDiscs, flipCaptures } from '#shared/games/boards.ts';
import type { Seat } from '#shared/games/game-rules.ts';
import { classes } from '#web/foundation/look/classes.ts';
import { translate } from '#web/foundation/words.ts';
import { GameButton } from '../card/game-button.tsx';
import { BoardGrid } from '../grid/board-grid.tsx';
import { useBefore } from '../grid/use-before.ts';
import { activeSeat, type BoardProps } from './board-props.ts';
import { Disc } from './disc.tsx';
import style from './squares.module.css';

type Discs = BoardProps<'flip'>['board']['board'];

const withDisc = (discs: Discs, cell: number, seat: Seat): Discs => {
  // The captures are found on the position before the disc is laid, and then all these cells
  // change to the seat together.
  const own = [cell, ...flipCaptures(discs, cell, seat)];
  return discs.map((disc, place) => (own.includes(place) ? seat : disc));
};

export function FlipBoard({ board, sent, onMove, ...given }: BoardProps<'flip'>) {
  const { me, canMove, busy } = given;
  const placed = sent?.type === 'place' ? sent.cell : null;
  const discs = placed !== null && me !== null ? withDisc(board.board, placed, me) : board.board;
  const { before, changes } = useBefore(discs);
  const active = activeSeat(given);
  // A cell is legal only if it captures something, so a move that turns no disc can't be pressed.
  const isLegal = (cell: number) => active !== null && flipCaptures(discs, cell, active).length > 0;
  // If no cell is legal for the active seat, the pass button appears. It also stays while a pass
  // is on its way.
  const canPlace = discs.some((_, cell) => isLegal(cell));
  const [dark, light] = countFlipDiscs(discs);
  return (
    <>
      <BoardGrid
        label={translate('Board|game')}
        columns={8}
        className={style.board}
        cells={() =>
          discs.map((seat, cell) => {
            const was = before?.[cell];
            // A cell that was null gets a disc that comes; one that held the other seat gets a
            // disc that turns. The changed key makes React build the disc anew, so that its motion
            // starts again.
            const isNew = before !== undefined && was !== seat;
            const legal = isLegal(cell);
            return {
              label: translate('Row {row}, column {col}, {state}', {
                row: Math.floor(cell / 8) + 1,
                col: (cell % 8) + 1,
                state: [translate('dark'), translate('light')][seat ?? -1] ?? translate('empty'),
              }),
              className: classes(style.lined, legal && style.legal),
              onPress: legal ? () => onMove({ type: 'place', cell }) : undefined,
              content: seat !== null && (
                <Disc
                  key={isNew ? changes : undefined}
                  look="pieces"
                  seat={seat}
                  isSent={cell === placed}
                  motion={isNew ? (was === null ? 'comes' : 'turns') : undefined}
                />
              ),
            };
          })
        }
      />
      <div className={style.foot}>
        <span>{translate('Dark {dark}, Light {light}', { dark, light })}</span>
        {canMove && me !== null && ((active !== null && !canPlace) || sent?.type === 'pass') && (
          <GameButton variant="secondary" off={busy} onClick={() => onMove({ type: 'pass' })}>
            {translate('Pass')}
          </GameButton>
        )}
      </div>
    </>
  );
}
