/*
 * Shows the hidden-fleet game in its two phases. While fleets are being placed, a player who still
 * has to do so gets the placing board, and others see who is ready. After that a player sees the
 * waters they shoot at beside their own fleet, and a watcher sees both players' targets. Shots are
 * stored under the seat that fired them, so each view must choose between the shooter and the
 * other seat.
 */
import { otherPlayer, type Seat } from '#shared/games/game-rules.ts';
import { classes } from '#web/foundation/look/classes.ts';
import { translate } from '#web/foundation/words.ts';
import { BoardGrid } from '../grid/board-grid.tsx';
import { useBefore } from '../grid/use-before.ts';
import { activeSeat, type BoardProps } from './board-props.ts';
import { fleetCellName } from './fleet-cells.ts';
import { FleetPlacingBoard } from './fleet-placing-board.tsx';
import style from './hidden-fleet-board.module.css';

type Props = BoardProps<'fleet'>;
const seats = [0, 1] as const;
/**
 * The numbers 0 to 99, row by row, for a grid of ten columns.
 */
const cells = [...Array(100).keys()];

export function HiddenFleetBoard(props: Props) {
  const { board, me, canMove } = props;
  // Any phase but placing is drawn as a battle, so a finished game keeps its waters on view.
  if (board.phase !== 'placing') return <Battle {...props} />;
  // Who has resigned, say, has nothing to place any more.
  if (me !== null && canMove && board.ships[me] === null) return <FleetPlacingBoard {...props} />;
  // Seen by watchers, by players who have placed their fleet and by those who can't move.
  return (
    <ul className={style.placing}>
      {seats.map((seat) => (
        <li key={seat}>{placingText(props, seat)}</li>
      ))}
    </ul>
  );
}

function placingText({ board, me, names }: Props, seat: Seat): string {
  const name = names[seat];
  if (board.ships[seat]) {
    return seat === me
      ? translate('{name}: fleet placed (you)', { name })
      : translate('{name}: fleet placed', { name });
  }
  return seat === me
    ? translate('{name}: placing the fleet (you)', { name })
    : translate('{name}: placing the fleet', { name });
}

/**
 * For a watcher each board is keyed by its shooter, so the title takes the other name: shooter 0
 * fires into the waters of seat 1.
 */
function Battle(props: Props) {
  const { me, names } = props;
  return (
    <>
      <p className={style.turn}>{turnText(props)}</p>
      {me === null ? (
        <div className={classes(style.both, style.watched)}>
          {seats.map((seat) => (
            <Waters
              key={seat}
              {...props}
              shooter={seat}
              title={translate('Waters of {name}', { name: names[otherPlayer(seat)] })}
            />
          ))}
        </div>
      ) : (
        <div className={style.both}>
          <Waters {...props} shooter={me} title={translate('Their waters')} />
          <OwnFleet {...props} me={me} />
        </div>
      )}
    </>
  );
}

/**
 * The order matters: a finished game comes before any turn, and a watcher must be dealt with
 * before otherPlayer needs a seat.
 */
function turnText({ me, canMove, finished, names }: Props): string {
  if (finished) return translate('The game is over.');
  if (me === null) return translate('Watching.');
  if (canMove) return translate('Your shot: pick a cell in their waters.');
  return translate('Waiting for {name}.', { name: names[otherPlayer(me)] });
}

/** Where one player shoots. Of the ships there only those that were sunk are known. */
function Waters({
  board,
  sent,
  onMove,
  finished,
  shooter,
  title,
  ...given
}: Props & { shooter: Seat; title: string }) {
  const shots = board.shots[shooter];
  const { before } = useBefore(shots);
  // If there are no ships to read, the set is simply empty.
  const sunk = new Set(
    board.ships[otherPlayer(shooter)]?.flatMap((ship) => (ship.sunk ? [...ship.cells] : [])),
  );
  // Only the viewer's own shot on its way is marked, and only on the board where they are the
  // shooter.
  const target = sent?.type === 'fire' && shooter === given.me ? sent.cell : null;
  // finished was taken out of the given props above, so it has to be tested here separately.
  const isActive = activeSeat(given) === shooter && !finished;
  return (
    <figure>
      <figcaption>{title}</figcaption>
      <BoardGrid
        label={title}
        columns={10}
        className={style.waters}
        cells={() =>
          cells.map((cell) => {
            const shot = shots[cell] ?? null;
            const isSunk = sunk.has(cell);
            // Sunk is asked first, because the cells of a sunk ship would otherwise still read as
            // plain hits.
            const state = isSunk
              ? translate('sunk ship')
              : shot === 'hit'
                ? translate('hit')
                : shot === 'miss'
                  ? translate('miss')
                  : translate('not fired at');
            // A shot animates only if an earlier state is known and this cell had no shot in it.
            // Cells already fired at, or known to be sunk, can't be pressed.
            return {
              label: translate('{cell}, {state}', { cell: fleetCellName(cell), state }),
              className: classes(
                isSunk ? style.sunk : shot && style[shot],
                shot && before && !before[cell] && style.comes,
                cell === target && style.target,
              ),
              onPress: isActive && !shot && !isSunk ? () => onMove({ type: 'fire', cell }) : undefined,
            };
          })
        }
      />
    </figure>
  );
}

function OwnFleet({ board, me }: Props & { me: Seat }) {
  // The other player's shots are the ones that land in these waters.
  const shots = board.shots[otherPlayer(me)];
  const ships = board.ships[me] ?? [];
  const title = translate('My fleet');
  return (
    <figure>
      <figcaption>{title}</figcaption>
      <BoardGrid
        label={title}
        columns={10}
        className={style.waters}
        cells={() =>
          cells.map((cell) => {
            const ship = ships.find((one) => one.cells.includes(cell));
            const shot = shots[cell];
            // From the most to the least telling: sunk, hit, miss, unharmed ship, water. A shot
            // that reaches the third case has no ship under it, so it must be a miss.
            const [state, look] = ship?.sunk
              ? [translate('your ship, sunk'), style.sunk]
              : ship && shot
                ? [translate('your ship, hit'), classes(style.ship, style.hit)]
                : shot
                  ? [translate('miss'), style.miss]
                  : ship
                    ? [translate('your ship'), style.ship]
                    : [translate('water'), undefined];
            // No onPress is given, because one's own waters are only looked at.
            return {
              label: translate('{cell}, {state}', { cell: fleetCellName(cell), state }),
              className: look,
            };
          })
        }
      />
    </figure>
  );
}
