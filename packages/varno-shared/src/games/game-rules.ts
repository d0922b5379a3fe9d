import type { TwoPlayerKind } from '../vocabulary/games.ts';
import { inEnglish } from '../words.ts';

/** A player's place in a two-player game: 0 is the host, 1 the opponent. */
export type Seat = 0 | 1;

export const otherPlayer = (seat: Seat): Seat => (seat === 0 ? 1 : 0);

/** How a game ended by its own rules. */
export type RulesResult = {
  outcome: 'win' | 'draw';
  winner: Seat | null;
  reason: 'line' | 'full' | 'agreed' | 'quiet' | 'no_moves';
};

/** A whole game as pure functions: no state is ever changed, `apply` gives the next one. */
export type GameRules<State, Move> = {
  kind: TwoPlayerKind;
  initial: () => State;
  /** Null once the game is over. */
  toMove: (state: State) => Seat | null;
  /** Throws a `GameRuleError` when the move is refused. */
  apply: (state: State, move: Move, seat: Seat) => State;
  legalMoves: (state: State, seat: Seat) => Move[];
  result: (state: State) => RulesResult | null;
  /** What players and watchers may see. */
  view: (state: State) => State;
};

const refusals = {
  finished: inEnglish('This game is over.'),
  not_your_turn: inEnglish('It is not your turn.'),
  illegal: inEnglish('That move is not allowed.'),
};

export type GameRuleCode = keyof typeof refusals;

/** A refused move; the message is meant for the player. */
export class GameRuleError extends Error {
  override name = 'GameRuleError';
  readonly code: GameRuleCode;

  constructor(message: string, code: GameRuleCode = 'illegal') {
    super(message);
    this.code = code;
  }
}

export const refusedMove = (code: GameRuleCode) => new GameRuleError(refusals[code], code);
