/*
 * Plays mancala with six pits and a store for each seat. `apply` turns the board into one array as
 * seen by who sows, does the sowing, the capture and the final sweep there, and then puts rows and
 * stores back in seat order.
 */
import {
  type GameRules,
  needTurn,
  otherPlayer,
  refusedMove,
  resultByCount,
} from '#shared/games/game-rules.ts';
import type { GameBoards } from '#shared/records/games.ts';
import type { TwoPlayerMove } from '#shared/rules/games.ts';

type State = GameBoards['mancala'];

const PITS = 6;
const SEEDS = 4;
/** Where seeds go in turn, as who sows sees it: the own pits, the own store, the other's pits. */
const ROUND = 2 * PITS + 1;

const total = (pits: readonly number[]) => pits.reduce((sum, seeds) => sum + seeds, 0);

export const mancalaRules: GameRules<State, TwoPlayerMove<'mancala'>, GameBoards['mancala']> = {
  kind: 'mancala',
  initial: () => {
    const row = () => Array.from({ length: PITS }, () => SEEDS);
    return { pits: [row(), row()], stores: [0, 0], turn: 0 };
  },
  toMove: ({ turn }) => turn,
  apply: (state, { pit }, seat) => {
    needTurn(state, seat);
    const { pits, stores } = state;
    const other = otherPlayer(seat);
    // Places 0 to 5 are the own pits, 6 the own store and 7 to 12 the other's pits. The other's
    // store is left out, so sowing passes it by.
    const round = [...pits[seat], stores[seat], ...pits[other]];
    const seeds = round[pit] ?? 0;
    if (seeds === 0) throw refusedMove('illegal');
    round[pit] = 0;
    // Thirteen seeds go all the way round: from pit 2 the last one lands in pit 2 again, which was
    // emptied above.
    for (let sown = 1; sown <= seeds; sown += 1) round[(pit + sown) % ROUND]! += 1;

    const last = (pit + seeds) % ROUND;
    // Pit 0 faces place 12, and pit 5 faces place 7.
    const opposite = 2 * PITS - last;
    const captured = round[opposite] ?? 0;
    // In an empty pit of one's own the last seed takes what lies opposite, and goes along.
    if (last < PITS && round[last] === 1 && captured > 0) {
      round[PITS]! += captured + 1;
      round[last] = 0;
      round[opposite] = 0;
    }
    const own = round.slice(0, PITS);
    const others = round.slice(PITS + 1);
    // Once either side is empty, both get the seeds left in their own row. The rows must then be
    // cleared, as `result` takes empty pits for the end.
    const isOver = total(own) === 0 || total(others) === 0;
    const store = (round[PITS] ?? 0) + (isOver ? total(own) : 0);
    const otherStore = stores[other] + (isOver ? total(others) : 0);
    const empty = own.map(() => 0);
    const rows = isOver ? { own: empty, others: empty } : { own, others };
    // A last seed in the own store gives another turn, as with 4 seeds from pit 2: 2 + 4 = 6.
    return {
      pits: seat === 0 ? [rows.own, rows.others] : [rows.others, rows.own],
      stores: seat === 0 ? [store, otherStore] : [otherStore, store],
      turn: last === PITS ? seat : other,
    };
  },
  result: ({ pits, stores }) => (total(pits.flat()) > 0 ? null : resultByCount(stores, 'score')),
  view: (state) => state,
};
