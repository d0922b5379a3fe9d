/** The rules of every game of two. A further one is a file in `kinds/` and a line here. */
import { checkersRules } from '#shared/games/checkers.ts';
import { fourInARowRules } from '#shared/games/four-in-a-row.ts';
import type { GameRules, Seat } from '#shared/games/game-rules.ts';
import type { GameBoards } from '#shared/records/games.ts';
import type { TwoPlayerMove } from '#shared/rules/games.ts';
import type { TwoPlayerKind } from '#shared/vocabulary/games.ts';
import { chessRules } from './kinds/chess.ts';
import { codeRules } from './kinds/code.ts';
import { dotsRules } from './kinds/dots.ts';
import { fiveRules } from './kinds/five.ts';
import { fleetRules } from './kinds/fleet.ts';
import { flipRules } from './kinds/flip.ts';
import { mancalaRules } from './kinds/mancala.ts';
import { rpsRules } from './kinds/rps.ts';
import { xoRules } from './kinds/xo.ts';

// oxlint-disable-next-line typescript/no-explicit-any -- each kind keeps its state in a form of its own
type RulesOf<Kind extends TwoPlayerKind> = GameRules<any, TwoPlayerMove<Kind>, GameBoards[Kind]>;

const kinds: { [Kind in TwoPlayerKind]: RulesOf<Kind> } = {
  xo: xoRules,
  four: fourInARowRules,
  dots: dotsRules,
  checkers: checkersRules,
  rps: rpsRules,
  chess: chessRules,
  flip: flipRules,
  five: fiveRules,
  mancala: mancalaRules,
  fleet: fleetRules,
  code: codeRules,
};

/** What only its kind reads. */
export type Position = { readonly __position: true };

/** The frame knows no kind: it hands each its own state, and moves that fit its format. */
export const rulesOf = (kind: TwoPlayerKind): GameRules<Position, object, object> =>
  kinds[kind] as unknown as GameRules<Position, object, object>;

export const mayMove = (kind: TwoPlayerKind, position: Position, seat: Seat): boolean => {
  const { toMove, mayAct } = rulesOf(kind);
  return toMove(position) === seat || (mayAct?.(position, seat) ?? false);
};
