import type { TwoPlayerKind } from '../vocabulary/games.ts';
import { inEnglish } from '../words.ts';

/** A player's place in a two-player game: 0 is the host, 1 the opponent. */
export type Seat = 0 | 1;

export const otherPlayer = (seat: Seat): Seat => (seat === 0 ? 1 : 0);

/** Why a game is over. `line`: of as many as the game asks for. */
export type GameReason =
  | 'line'
  | 'full'
  | 'boxes'
  | 'rounds'
  | 'checkmate'
  | 'stalemate'
  | 'repetition'
  | 'fifty'
  | 'material'
  | 'score'
  | 'sunk'
  | 'tries'
  | 'no_moves'
  | 'quiet'
  | 'agreed';

/** How a game ended by its own rules. */
export type RulesResult = { outcome: 'win' | 'draw'; winner: Seat | null; reason: GameReason };

/** A whole game as pure functions: no state is ever changed, `apply` gives the next one. */
export type GameRules<State, Move, View = State> = {
  kind: TwoPlayerKind;
  initial: () => State;
  /** In a game that goes on: null while both move at once. */
  toMove: (state: State) => Seat | null;
  /** Whether a seat may act that is not named by `toMove`: both move at once, or it is asked for a draw. */
  mayAct?: (state: State, seat: Seat) => boolean;
  /** Throws a `GameRuleError` when the move is refused. */
  apply: (state: State, move: Move, seat: Seat) => State;
  result: (state: State) => RulesResult | null;
  /** What a player may see, or a watcher (null). */
  view: (state: State, viewer: Seat | null) => View;
};

/** Of a game without secrets, whose pages know what is allowed. */
export type OpenGameRules<State, Move> = GameRules<State, Move> & {
  legalMoves: (state: State, seat: Seat) => Move[];
};

/** Who has more wins, or nobody. */
export function resultByCount([first, second]: readonly [number, number], reason: GameReason): RulesResult {
  if (first === second) return { outcome: 'draw', winner: null, reason };
  return { outcome: 'win', winner: first > second ? 0 : 1, reason };
}

const refusals = {
  finished: inEnglish('This game is over.'),
  not_your_turn: inEnglish('It is not your turn.'),
  illegal: inEnglish('That move is not allowed.'),
};

type GameRuleCode = keyof typeof refusals;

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

export function needTurn({ turn }: { turn: Seat }, seat: Seat): void {
  if (turn !== seat) throw refusedMove('not_your_turn');
}

/** The same two, with another one for that seat. */
export const withSeat = <Its>([first, second]: readonly [Its, Its], seat: Seat, its: Its): [Its, Its] =>
  seat === 0 ? [its, second] : [first, its];

export type DrawTalk = 'draw_offer' | 'draw_accept' | 'draw_decline';

/** Talk about a draw does not count as a move. */
export const isDrawTalk = (move: object): boolean => 'type' in move && String(move.type).startsWith('draw_');

/**
 * The offer that waits after it, or that the two agreed. An offer does not end the turn: the same seat may still move, and
 * the other may answer.
 */
export function afterDrawTalk(
  { turn, drawOffer }: { turn: Seat; drawOffer: Seat | null },
  type: DrawTalk,
  seat: Seat,
): Seat | null | 'agreed' {
  if (type === 'draw_offer') {
    needTurn({ turn }, seat);
    if (drawOffer !== null) throw refusedMove('illegal');
    return seat;
  }
  if (drawOffer !== otherPlayer(seat)) throw refusedMove('illegal');
  return type === 'draw_accept' ? 'agreed' : null;
}
