/** Break together: whoever joins is paired up, and each pair may play a quick game of two. */
import { firstPhase, type GroupRules, over, type Play } from '../group-rules.ts';

export type BreakState = {
  pairs: [string, string][];
  /** The messages of the games that pairs have started. */
  started: Record<string, string>;
};

const BREAK_MS = 10 * 60_000;

export const breakRules: GroupRules<'break', BreakState> = {
  begin: (given) => pairUp(firstPhase(given, 'break', BREAK_MS, { pairs: [], started: {} })),
  move: (play) => play,
  timeUp: (play) => over(play),
  join: pairUp,
  leave: pairUp,
  merit: () => [0],
  view: ({ players, endsAt, state }, viewer) => ({
    endsAt,
    pairs: state.pairs,
    waiting: players.find((id) => !partnerOf(state, id)) ?? null,
    partner: viewer === null ? null : partnerOf(state, viewer),
    started: state.started,
  }),
};

export function partnerOf({ pairs }: BreakState, player: string): string | null {
  const pair = pairs.find((one) => one.includes(player));
  return pair?.find((id) => id !== player) ?? null;
}

/** Whoever has lost a partner, or has none yet, gets the next one who is alone. */
function pairUp(play: Play<BreakState>): Play<BreakState> {
  const { players, state } = play;
  const pairs = state.pairs.filter((pair) => pair.every((id) => players.includes(id)));
  const alone = players.filter((id) => !pairs.flat().includes(id));
  for (let place = 0; place + 1 < alone.length; place += 2) {
    pairs.push([alone[place] as string, alone[place + 1] as string]);
  }
  return { ...play, state: { ...state, pairs } };
}
