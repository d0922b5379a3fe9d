/**
 * How each group game is played: pure functions over plain data. A game goes through phases (a round, a question, a
 * break in between), each with its own end. What a player sends counts until its phase is over, whatever the others
 * sent meanwhile.
 */
import type { GroupViews } from '#shared/records/group-games.ts';
import type { GroupGameOptions, GroupMove } from '#shared/rules/games.ts';
import type { GroupGameKind } from '#shared/vocabulary/games.ts';

/** A running game as it stands. Players are known by their membership ids. */
export type Play<State> = {
  players: readonly string[];
  /** What the card calls the phase: "round 2 of 5". */
  phase: string;
  /** Rises with every phase. */
  phaseCount: number;
  /** In ms; null where only the players end the phase. */
  endsAt: number | null;
  isOver: boolean;
  state: State;
};

export type Begin = {
  players: readonly string[];
  options: GroupGameOptions;
  /** In ms. */
  at: number;
  organizationId: string;
};

export type GroupRules<Kind extends GroupGameKind, State> = {
  /** Somebody invites to it: what takes a moment can be made ready until it begins. */
  prepare?: () => void;
  begin: (given: Begin) => Play<State>;
  /**
   * What a player sends. The same again, because its answer was lost, changes nothing. Throws a `GameRuleError` when it
   * is refused.
   */
  move: (play: Play<State>, player: string, move: GroupMove<Kind>, at: number) => Play<State>;
  /** The phase's time is over. */
  timeUp: (play: Play<State>, at: number) => Play<State>;
  /** `play.players` has them already. Only where one can join while it goes on. */
  join?: (play: Play<State>, player: string, at: number) => Play<State>;
  /** `play.players` has them no more. Absent where nobody waits for anybody. */
  leave?: (play: Play<State>, player: string, at: number) => Play<State>;
  /**
   * By what players are ranked: their score, and what decides between equal ones. More is better. Everybody sees the score
   * while they play, so it tells nothing early.
   */
  merit: (play: Play<State>, player: string) => readonly [score: number, ...rest: number[]];
  /** What one viewer may see; null for those who only watch. */
  view: (play: Play<State>, viewer: string | null) => GroupViews[Kind];
};

/** The next phase of a game, which ends by itself after `ms`. */
export const nextPhase = <State>(
  play: Play<State>,
  phase: string,
  ms: number,
  at: number,
  state: State,
): Play<State> => ({ ...play, phase, phaseCount: play.phaseCount + 1, endsAt: at + ms, state });

export const firstPhase = <State>(
  { players, at }: Begin,
  phase: string,
  ms: number,
  state: State,
): Play<State> => ({ players, phase, phaseCount: 1, endsAt: at + ms, isOver: false, state });

export const over = <State>(play: Play<State>, state = play.state): Play<State> => ({
  ...play,
  phase: 'over',
  phaseCount: play.phaseCount + 1,
  endsAt: null,
  isOver: true,
  state,
});
