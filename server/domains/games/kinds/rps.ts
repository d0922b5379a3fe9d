/*
 * Plays rounds in which both seats pick independently, until one has two wins. The last round in
 * the list is the one being played: `apply` replaces it with each pick and opens a new one after
 * it as long as the game goes on. `view` covers a lone pick until the other has come in.
 */
import {
  type GameRules,
  otherPlayer,
  refusedMove,
  resultByCount,
  type Seat,
  withSeat,
} from '#shared/games/game-rules.ts';
import type { GameBoards, RpsPick } from '#shared/records/games.ts';
import type { TwoPlayerMove } from '#shared/rules/games.ts';

type Round = { picks: [RpsPick | null, RpsPick | null]; winner: Seat | null };
type State = { rounds: Round[]; wins: [number, number] };

const WINS_NEEDED = 2;
const beats: Record<RpsPick, RpsPick> = { rock: 'scissors', paper: 'rock', scissors: 'paper' };
const openRound = (): Round => ({ picks: [null, null], winner: null });

/**
 * After the deciding round no new one is opened, so both seats count as having picked and neither
 * can act any more.
 */
const hasPicked = ({ rounds }: State, seat: Seat) => rounds.at(-1)?.picks[seat] !== null;

/** Both pick at once. A tie counts for nobody. */
export const rpsRules: GameRules<State, TwoPlayerMove<'rps'>, GameBoards['rps']> = {
  kind: 'rps',
  initial: () => ({ rounds: [openRound()], wins: [0, 0] }),
  toMove: () => null,
  mayAct: (state, seat) => !hasPicked(state, seat),
  apply: (state, { pick }, seat) => {
    if (hasPicked(state, seat)) throw refusedMove('not_your_turn');
    const { rounds, wins } = state;
    const picks = withSeat(rounds.at(-1)?.picks ?? [null, null], seat, pick);
    const theirs = picks[otherPlayer(seat)];
    const earlier = rounds.slice(0, -1);
    // The first pick of a round is stored without a winner, and the round stays the last one.
    if (theirs === null) return { rounds: [...earlier, { picks, winner: null }], wins };

    // Rock against scissors gives the win to `seat`, scissors against rock to the other, and two
    // equal picks give null.
    const winner = beats[pick] === theirs ? seat : beats[theirs] === pick ? otherPlayer(seat) : null;
    const counted = winner === null ? wins : withSeat(wins, winner, wins[winner] + 1);
    const isOver = counted.includes(WINS_NEEDED);
    return { rounds: [...earlier, { picks, winner }, ...(isOver ? [] : [openRound()])], wins: counted };
  },
  result: ({ wins }) => (wins.includes(WINS_NEEDED) ? resultByCount(wins, 'rounds') : null),
  view: ({ rounds, wins }, viewer) => ({
    wins,
    rounds: rounds.map(({ picks, winner }) => {
      const isOpen = picks.includes(null);
      // The other seat learns that a pick was made, but not which one. An empty pick stays null,
      // and a viewer in neither seat sees both covered.
      const seen = (seat: Seat) => (isOpen && seat !== viewer && picks[seat] ? 'hidden' : picks[seat]);
      return { picks: [seen(0), seen(1)], winner };
    }),
  }),
};
