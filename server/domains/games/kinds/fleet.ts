/*
 * Runs a game in two phases that follow from the state alone: placing as long as either fleet is
 * null, then shots in turn. `apply` first stores each seat's fleet, and afterwards records shots
 * under the seat that fired them and works out anew which of the other's ships are sunk. `result`
 * needs those `sunk` marks, and so does `view`, which decides by them what each viewer gets to
 * see.
 */
import { fleetPlacement } from '#shared/games/boards.ts';
import {
  type GameRules,
  needTurn,
  otherPlayer,
  refusedMove,
  type Seat,
  withSeat,
} from '#shared/games/game-rules.ts';
import type { FleetShip, FleetShot, GameBoards } from '#shared/records/games.ts';
import type { TwoPlayerMove } from '#shared/rules/games.ts';
import { fleetShipSizes } from '#shared/vocabulary/games.ts';

type Fleet = FleetShip[];
type Shots = (FleetShot | null)[];
type State = {
  ships: [Fleet | null, Fleet | null];
  shots: [Shots, Shots];
  /** Whose shot it is once both fleets are placed. */
  turn: Seat;
};
type Placed = Extract<TwoPlayerMove<'fleet'>, { type: 'place' }>['ships'];

const isPlacing = ({ ships }: State) => ships.includes(null);

function fleetOf(placed: Placed): Fleet {
  const fleet: Fleet = [];
  for (const [place, { cell, dir }] of placed.entries()) {
    // A ship's size follows from its place in the list, and the fleet so far goes along, so the
    // order of the ships matters.
    const cells = fleetPlacement(fleet, cell, dir, fleetShipSizes[place] ?? 0);
    if (!cells) throw refusedMove('illegal');
    fleet.push({ cells, sunk: false });
  }
  return fleet;
}

/** Both place at once; then each has one shot in turn. */
export const fleetRules: GameRules<State, TwoPlayerMove<'fleet'>, GameBoards['fleet']> = {
  kind: 'fleet',
  initial: () => {
    const noShots = (): Shots => Array.from({ length: 100 }, () => null);
    return { ships: [null, null], shots: [noShots(), noShots()], turn: 0 };
  },
  toMove: (state) => {
    if (!isPlacing(state)) return state.turn;
    const [first, second] = state.ships;
    // With [fleet, null] it is seat 1 that is waited for. With neither placed nobody is singled
    // out, and `mayAct` lets both place.
    return first ? 1 : second ? 0 : null;
  },
  mayAct: (state, seat) => isPlacing(state) && state.ships[seat] === null,
  apply: (state, move, seat) => {
    const { ships, shots } = state;
    if (move.type === 'place') {
      if (ships[seat]) throw refusedMove('illegal');
      return { ...state, ships: withSeat(ships, seat, fleetOf(move.ships)) };
    }
    const other = otherPlayer(seat);
    const target = ships[other];
    // A shot has to wait for both fleets, so it is refused even when the other's fleet is placed
    // and one's own is not.
    if (isPlacing(state) || !target) throw refusedMove('illegal');
    needTurn(state, seat);
    if (shots[seat][move.cell] !== null) throw refusedMove('illegal');
    const isHit = target.some(({ cells }) => cells.includes(move.cell));
    const fired = shots[seat].with(move.cell, isHit ? 'hit' : 'miss');
    // Goes over all shots fired so far, this one included: a ship on cells 4 and 5 that was hit on
    // 4 sinks when 5 is hit.
    const fleet = target.map(({ cells }) => ({ cells, sunk: cells.every((cell) => fired[cell] === 'hit') }));
    return { ships: withSeat(ships, other, fleet), shots: withSeat(shots, seat, fired), turn: other };
  },
  result: ({ ships }) => {
    // A fleet not yet placed gives undefined here, so it cannot count as lost.
    const loser = ([0, 1] as const).find((seat) => ships[seat]?.every(({ sunk }) => sunk));
    return loser === undefined ? null : { outcome: 'win', winner: otherPlayer(loser), reason: 'sunk' };
  },
  // Ships that are afloat are known to their owner alone, also when the game is over.
  view: (state, viewer) => {
    // Filters the ships out instead of marking them, so a viewer does not even learn how many are
    // still afloat.
    const seen = (seat: Seat) => state.ships[seat]?.filter(({ sunk }) => sunk || seat === viewer) ?? null;
    return { phase: isPlacing(state) ? 'placing' : 'battle', ships: [seen(0), seen(1)], shots: state.shots };
  },
};
