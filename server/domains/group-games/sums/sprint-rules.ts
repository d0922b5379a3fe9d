/** Math Sprint: the same sums for everyone, as many as they can in a minute. */
import { firstPhase, type GroupRules, over } from '../group-rules.ts';
import { makeQuickSums, type QuickSum } from './quick-sums.ts';

type Count = { right: number; wrong: number };
type State = { sums: QuickSum[]; counts: Record<string, Count> };

const SUMS = 60;
const SPRINT_MS = 60_000;

const countOf = ({ counts }: State, player: string | null): Count =>
  counts[player ?? ''] ?? { right: 0, wrong: 0 };
const questionOf = ({ right, wrong }: Count) => right + wrong;

export const sprintRules: GroupRules<'sprint', State> = {
  begin: (given) => firstPhase(given, 'playing', SPRINT_MS, { sums: makeQuickSums(SUMS), counts: {} }),
  move: (play, player, { i, answer }) => {
    const { state } = play;
    const mine = countOf(state, player);
    const sum = state.sums[i];
    // An answer to another question was counted before, when its own answer got lost.
    if (!sum || i !== questionOf(mine)) return play;
    const count =
      answer === sum.answer ? { ...mine, right: mine.right + 1 } : { ...mine, wrong: mine.wrong + 1 };
    const next = { ...play, state: { ...state, counts: { ...state.counts, [player]: count } } };
    return play.players.every((id) => questionOf(countOf(next.state, id)) === SUMS) ? over(next) : next;
  },
  timeUp: (play) => over(play),
  merit: ({ state }, player) => {
    const { right, wrong } = countOf(state, player);
    return [right, -wrong];
  },
  view: ({ players, state, endsAt, isOver }, viewer) => {
    const mine = countOf(state, viewer);
    // Whoever watches looks over the shoulder of the last one.
    const i =
      viewer === null ? Math.min(...players.map((id) => questionOf(countOf(state, id)))) : questionOf(mine);
    return {
      // Once it has begun, no time is left rather than none set.
      endsAt: endsAt ?? 0,
      question: isOver ? null : (state.sums[i]?.text ?? null),
      i,
      ...mine,
      others: players
        .filter((id) => id !== viewer)
        .map((id) => ({ id, right: countOf(state, id).right, i: questionOf(countOf(state, id)) })),
    };
  },
};
