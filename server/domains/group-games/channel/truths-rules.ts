/** Two Truths, One Lie: the host tells first; who does not write in time, or leaves, gives the turn to the next one. */
import { refusedMove } from '#shared/games/game-rules.ts';
import { firstPhase, type GroupRules, nextPhase, over, type Play } from '../group-rules.ts';

type State = {
  /**
   * Whoever is writing now, or whose statements are being voted on.
   */
  teller: string;
  /** They had their turn. */
  passed: string[];
  /**
   * Null while the teller is writing, which is also how the two phases are told apart. The lie is
   * numbered in the same way as the votes.
   */
  told: { statements: string[]; lie: number } | null;
  votes: Record<string, number>;
};

const WRITING_MS = 180_000;
const VOTING_MS = 60_000;

export const truthsRules: GroupRules<'truths', State> = {
  begin: (given) => {
    const [teller = ''] = given.players;
    return firstPhase(given, 'writing', WRITING_MS, { teller, passed: [], told: null, votes: {} });
  },
  move: (play, player, move, at) => {
    const { state } = play;
    if (move.type === 'write') {
      if (player !== state.teller) throw refusedMove('not_your_turn');
      // A second try changes nothing, or the statements could change under votes already given.
      if (state.told) return play;
      const told = { statements: move.statements, lie: move.lie };
      return nextPhase(play, 'voting', VOTING_MS, at, { ...state, told });
    }
    // Before anything is told there is nothing to vote on, and tellers have no vote on their own
    // statements.
    if (!state.told || player === state.teller) throw refusedMove('not_your_turn');
    if (player in state.votes) return play;
    return endIfVoted({ ...play, state: { ...state, votes: { ...state.votes, [player]: move.choice } } });
  },
  timeUp: (play, at) => (play.state.told ? over(play) : nextTeller(play, at)),
  leave: (play, player, at) => {
    // Even during the vote this throws away the statements and votes, and the next one starts to
    // write.
    if (player === play.state.teller) return nextTeller(play, at);
    return play.state.told ? endIfVoted(play) : play;
  },
  // Whoever finds the lie has a point, and the teller one for each who does not.
  merit: ({ isOver, state: { teller, told, votes } }, player) => {
    // Zero until the end: a score during the vote would show who has found the lie.
    if (!told || !isOver) return [0];
    // With lie 2 and the votes 2, 0 and 1 the teller gets 2 points, and the first voter gets 1.
    if (player === teller) return [Object.values(votes).filter((choice) => choice !== told.lie).length];
    return [votes[player] === told.lie ? 1 : 0];
  },
  // Until the end people see only how many have voted and their own vote; the lie and the votes of
  // the others come when it is over.
  view: ({ endsAt, isOver, state }, viewer) => {
    const { teller, told, votes } = state;
    return {
      phase: isOver ? 'reveal' : told ? 'voting' : 'writing',
      teller,
      endsAt,
      statements: told?.statements ?? null,
      votes: Object.keys(votes).length,
      myVote: votes[viewer ?? ''] ?? null,
      lie: isOver ? (told?.lie ?? null) : null,
      votesBy: isOver ? votes : null,
    };
  },
};

function nextTeller(play: Play<State>, at: number): Play<State> {
  const passed = [...play.state.passed, play.state.teller];
  // Of the players A, B and C, when A runs out of time, passed holds A and B is next. Once
  // everybody has passed, the game ends with nothing told and no points.
  const teller = play.players.find((id) => !passed.includes(id));
  if (teller === undefined) return over(play);
  return nextPhase(play, 'writing', WRITING_MS, at, { teller, passed, told: null, votes: {} });
}

/**
 * Goes by the current players, so one who leaves without a vote no longer holds up the end.
 */
function endIfVoted(play: Play<State>): Play<State> {
  const { teller, votes } = play.state;
  return play.players.every((id) => id === teller || id in votes) ? over(play) : play;
}
