import type { FiveInARowState, XoMark } from '#shared/games/boards.ts';
import type { CheckersState } from '#shared/games/checkers.ts';
import type { ChessState } from '#shared/games/chess.ts';
import type { FourInARowState } from '#shared/games/four-in-a-row.ts';
import type { GameReason, Seat } from '#shared/games/game-rules.ts';
import type { TwoPlayerKind } from '../vocabulary/games.ts';

export type GameOutcome = 'win' | 'draw' | 'resigned' | 'expired' | 'cancelled' | 'declined';
export type GameResult = { outcome: GameOutcome; winner: Seat | null; reason: GameReason | null };

export type RpsPick = 'rock' | 'paper' | 'scissors';
export type RpsRound = {
  /** By seat. Null: not yet picked; `hidden`: picked, and not for this viewer to see yet. */
  picks: [RpsPick | 'hidden' | null, RpsPick | 'hidden' | null];
  /** Null for a tie, and while the round is open. */
  winner: Seat | null;
};

export type FleetShip = { cells: readonly number[]; sunk: boolean };
export type FleetShot = 'hit' | 'miss';

export type CodeGuess = {
  code: readonly number[];
  /** How many colours stand in their place, and how many in another one. */
  exact: number;
  colour: number;
};
export type CodeRound = {
  /** The other seat guesses. */
  setter: Seat;
  /** Null while it is not set, or not for this viewer to see. */
  code: readonly number[] | null;
  guesses: readonly CodeGuess[];
  solved: boolean;
};

/** What a viewer may see of each game. Cells are numbered row by row from the top left. */
export type GameBoards = {
  xo: { cells: readonly XoMark[] };
  four: FourInARowState;
  dots: {
    /** h[r][c]: whether the line from dot (r, c) to the dot on its right is drawn; v[r][c]: to the dot below it. */
    h: readonly (readonly boolean[])[];
    v: readonly (readonly boolean[])[];
    /** The seat that closed the box. */
    boxes: readonly (readonly (Seat | null)[])[];
  };
  checkers: CheckersState;
  rps: { rounds: readonly RpsRound[]; wins: readonly [number, number] };
  chess: ChessState;
  flip: { board: readonly (Seat | null)[] };
  five: FiveInARowState;
  /** By seat. */
  mancala: {
    pits: readonly [readonly number[], readonly number[]];
    stores: readonly [number, number];
    turn: Seat;
  };
  fleet: {
    phase: 'placing' | 'battle';
    /** By seat; null until the fleet is placed. Of the other fleet only sunk ships are listed. */
    ships: readonly [readonly FleetShip[] | null, readonly FleetShip[] | null];
    /** The shots of each seat into the other's waters. */
    shots: readonly [readonly (FleetShot | null)[], readonly (FleetShot | null)[]];
  };
  code: { rounds: readonly CodeRound[] };
};

type GameOf<Kind extends TwoPlayerKind> = {
  kind: Kind;
  /** In English. */
  name: string;
  state: 'invited' | 'playing' | 'finished';
  /** Seat 0. */
  host: { name: string };
  /** Seat 1; null while an open invitation has no taker. */
  opponent: { name: string } | null;
  /** Anyone in the conversation may take the invitation. */
  openInvite: boolean;
  /** The viewer's seat; null for who only watches. */
  me: Seat | null;
  /** Null when nobody is to move, or both at once. */
  toMove: Seat | null;
  moveCount: number;
  /** Rises with every change. A move carries the one that its player saw. */
  version: number;
  board: GameBoards[Kind];
  result: GameResult | null;
  can: Record<'move' | 'join' | 'decline' | 'cancel' | 'resign' | 'rematch', boolean>;
};

/** A game of two on a message, as it stands for its viewer. */
export type ChatGame<Kind extends TwoPlayerKind = TwoPlayerKind> = { [One in Kind]: GameOf<One> }[Kind];

/** GET and POST /recess/time */
export type RecessTime = {
  /** What the organization gives each person a day; null without a limit. */
  limitMinutes: number | null;
  /** What the viewer has left today. */
  leftSeconds: number | null;
};

declare module './chat.ts' {
  interface MessageCards {
    game: ChatGame;
  }
}
