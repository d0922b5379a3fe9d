/*
 * Lets a player lay out their fleet before the battle, ship by ship in the order of
 * fleetShipSizes, or at random. The ships stay in local state, where they can be undone, until the
 * whole fleet is sent as one move. The number of ships placed so far drives the rest: which size
 * comes next, which row of the list is current and whether the fleet can be sent.
 */
import { ArrowDown, ArrowRight, Dices, Undo2 } from 'lucide-react';
import { fleetPlacement } from '#shared/games/boards.ts';
import { fleetShipSizes } from '#shared/vocabulary/games.ts';
import { wordKey } from '#shared/words.ts';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { translate } from '#web/foundation/words.ts';
import { GameButton } from '../card/game-button.tsx';
import { BoardGrid } from '../grid/board-grid.tsx';
import { useBegun } from './begun.ts';
import type { BoardProps } from './board-props.ts';
import { fleetCellName } from './fleet-cells.ts';
import style from './hidden-fleet-board.module.css';
import { type PlacedShip, randomFleet } from './random-fleet.ts';

/**
 * In the order of placing, so that the index of a ship finds its word. They are translated only
 * when a cell is drawn.
 */
const shipWords = [
  wordKey('ship first'),
  wordKey('ship second'),
  wordKey('ship third'),
  wordKey('ship fourth'),
  wordKey('ship fifth'),
];

/**
 * The ships must stand in the order of fleetShipSizes, because the list pairs both by index. The
 * dir here is for the next ship; each placed ship keeps its own.
 */
type Placing = { ships: readonly PlacedShip[]; dir: 'h' | 'v' };
const nothing: Placing = { ships: [], dir: 'h' };

type FleetPlacingBoardProps = Pick<BoardProps<'fleet'>, 'id' | 'me' | 'busy' | 'onMove'>;

/** Where the player puts their ships before the first shot. */
export function FleetPlacingBoard({ id, me, busy, onMove }: FleetPlacingBoardProps) {
  // The key holds the game and the seat, so one player's unfinished layout isn't taken for
  // another's.
  const [{ ships, dir }, set] = useBegun(`${id} fleet ${me}`, nothing);
  // With two ships placed this is the size at index 2. After the last ship the index runs past the
  // end, and undefined means that the fleet is whole.
  const next = fleetShipSizes[ships.length];
  const isWhole = next === undefined;

  function place(cell: number) {
    // If no cells come back for this start and direction, the tap changes nothing.
    const cells = isWhole ? null : fleetPlacement(ships, cell, dir, next);
    if (cells) set({ dir, ships: [...ships, { cell, dir, cells }] });
  }
  const shipRow = (size: number, index: number) => {
    const placed = ships[index];
    if (placed) {
      return translate('{size}-square ship: placed from {cell}', { size, cell: fleetCellName(placed.cell) });
    }
    // With two ships placed, index 2 asks for a starting square, and the rows after it wait.
    return index === ships.length
      ? translate('Place your {size}-square ship: tap a starting square', { size })
      : translate('{size}-square ship: waiting', { size });
  };
  // Undo takes off the last ship only. Random replaces the whole layout, including ships placed by
  // hand, and keeps the present one if randomFleet gives nothing. The move carries just the start
  // and direction of each ship, not its cells.
  return (
    <>
      <ul aria-label={translate('Your five ships')} className={style.ships}>
        {fleetShipSizes.map((size, index) => (
          // oxlint-disable-next-line react/no-array-index-key -- two ships are of one size
          <li key={index} aria-current={index === ships.length ? 'step' : undefined}>
            <Badge tone={index < ships.length ? 'good' : undefined}>
              {translate('{size} squares', { size })}
            </Badge>
            <span>{shipRow(size, index)}</span>
          </li>
        ))}
      </ul>
      <div className={style.tools}>
        <GameButton
          variant="secondary"
          icon={dir === 'h' ? <ArrowRight /> : <ArrowDown />}
          off={busy}
          onClick={() => set({ ships, dir: dir === 'h' ? 'v' : 'h' })}
        >
          {dir === 'h' ? translate('Direction: Across') : translate('Direction: Down')}
        </GameButton>
        <GameButton
          variant="ghost"
          icon={<Undo2 />}
          off={busy}
          notYet={ships.length === 0}
          onClick={() => set({ dir, ships: ships.slice(0, -1) })}
        >
          {translate('Undo')}
        </GameButton>
        <GameButton
          variant="ghost"
          icon={<Dices />}
          off={busy}
          onClick={() => set({ dir, ships: randomFleet() ?? ships })}
        >
          {translate('Random')}
        </GameButton>
      </div>
      <BoardGrid
        label={translate('Your waters, place ships')}
        columns={10}
        widest={340}
        className={style.waters}
        cells={() =>
          Array.from({ length: 100 }, (_, cell) => {
            // Gives -1 for open water, which finds no word below, so the cell is called water and
            // gets no ship look.
            const ship = ships.findIndex(({ cells }) => cells.includes(cell));
            const word = shipWords[ship];
            return {
              label: translate('{cell}, {state}', {
                cell: fleetCellName(cell),
                state: word ? translate(word) : translate('water'),
              }),
              className: word && style.ship,
              onPress: busy || isWhole ? undefined : () => place(cell),
            };
          })
        }
      />
      <GameButton
        off={busy}
        notYet={!isWhole}
        className={style.send}
        onClick={() =>
          onMove({ type: 'place', ships: ships.map(({ cell, dir: its }) => ({ cell, dir: its })) })
        }
      >
        {translate('Place fleet')}
      </GameButton>
    </>
  );
}
