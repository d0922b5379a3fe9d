import type { TwoPlayerMove } from '../rules/games.ts';
import {
  afterDrawTalk,
  needTurn,
  type OpenGameRules,
  otherPlayer,
  type RulesResult,
  refusedMove,
  type Seat,
} from './game-rules.ts';
import { cellsAlong, chessboard, type Step } from './grid.ts';

/** Dark and light men, in capitals their kings. Dark belongs to seat 0. */
export type CheckersPiece = 'd' | 'D' | 'l' | 'L';
export type CheckersBoard = (CheckersPiece | null)[];

export type CheckersState = {
  kind: 'checkers';
  board: CheckersBoard;
  turn: Seat;
  /** Moves in a row, of both seats, that were steps of kings. */
  quiet: number;
  /** The seat that offered a draw and waits for the answer. */
  drawOffer: Seat | null;
};

/** The square of the piece, then each square it lands on. */
export type CheckersPath = [start: number, ...landings: number[]];

type CheckersMove = TwoPlayerMove<'checkers'>;

export const checkersQuietLimit = 80;
/** The value of `quiet` that tells a draw by agreement. */
export const checkersAgreedMark = 999;

const downwards: readonly Step[] = [
  [1, -1],
  [1, 1],
];
const upwards: readonly Step[] = [
  [-1, -1],
  [-1, 1],
];

const seatOf = (piece: CheckersPiece): Seat => (piece === 'd' || piece === 'D' ? 0 : 1);
const kings = ['D', 'L'] as const;
const isMan = (piece: CheckersPiece) => piece === 'd' || piece === 'l';

function stepsOf(piece: CheckersPiece): readonly Step[] {
  if (piece === 'd') return downwards;
  return piece === 'l' ? upwards : [...downwards, ...upwards];
}

/** Whether the square lies on the row where that side's men become kings. */
const crowns = (piece: CheckersPiece, square: number) => (seatOf(piece) === 0 ? square >= 56 : square < 8);

/** Every capture path of the piece on the square, each followed to its end. */
export function findCheckersJumps(board: CheckersBoard, start: number): CheckersPath[] {
  const piece = board[start];
  if (!piece) return [];

  // Jumped pieces stay on the board until the move is over: none is jumped twice or landed on.
  const continuePath = (path: CheckersPath, jumped: readonly number[]): CheckersPath[] =>
    stepsOf(piece).flatMap((step) => {
      const [over, landing] = cellsAlong(chessboard, path.at(-1) ?? start, step);
      if (over === undefined || landing === undefined || jumped.includes(over)) return [];
      const taken = board[over];
      if (!taken || seatOf(taken) === seatOf(piece)) return [];
      if (board[landing] && landing !== start) return [];
      const longer: CheckersPath = [...path, landing];
      if (isMan(piece) && crowns(piece, landing)) return [longer];
      const complete = continuePath(longer, [...jumped, over]);
      return complete.length > 0 ? complete : [longer];
    });

  return continuePath([start], []);
}

/** Every move of the piece on the square that captures nothing. */
export function checkersSteps(board: CheckersBoard, square: number): CheckersPath[] {
  const piece = board[square];
  if (!piece) return [];
  return stepsOf(piece)
    .flatMap((step) => cellsAlong(chessboard, square, step).slice(0, 1))
    .filter((to) => board[to] === null)
    .map((to): CheckersPath => [square, to]);
}

/** The paths that a seat may move along: who can capture must. */
export function checkersPaths(board: CheckersBoard, seat: Seat): CheckersPath[] {
  const squares = board.flatMap((piece, square) => (piece && seatOf(piece) === seat ? square : []));
  const jumps = squares.flatMap((square) => findCheckersJumps(board, square));
  return jumps.length > 0 ? jumps : squares.flatMap((square) => checkersSteps(board, square));
}

export function checkersResult({ board, turn, quiet }: CheckersState): RulesResult | null {
  if (quiet >= checkersAgreedMark) return { outcome: 'draw', winner: null, reason: 'agreed' };
  if (quiet >= checkersQuietLimit) return { outcome: 'draw', winner: null, reason: 'quiet' };
  if (checkersPaths(board, turn).length > 0) return null;
  return { outcome: 'win', winner: otherPlayer(turn), reason: 'no_moves' };
}

function legalMoves(state: CheckersState, seat: Seat): CheckersMove[] {
  if (checkersResult(state)) return [];
  if (state.turn !== seat) {
    const asked = state.drawOffer === otherPlayer(seat);
    return asked ? [{ type: 'draw_accept' }, { type: 'draw_decline' }] : [];
  }
  const moves = checkersPaths(state.board, seat).map((path): CheckersMove => ({ type: 'move', path }));
  return state.drawOffer === null ? [...moves, { type: 'draw_offer' }] : moves;
}

function movePiece(state: CheckersState, [start, ...landings]: CheckersPath): CheckersState {
  const board = [...state.board];
  const piece = board[start] ?? null;
  let square = start;
  let captured = false;
  for (const landing of landings) {
    // Neighbouring squares are 7 or 9 apart, a jump is twice that.
    if (Math.abs(landing - square) > 9) {
      board[(square + landing) / 2] = null;
      captured = true;
    }
    square = landing;
  }
  board[start] = null;
  board[square] = piece && crowns(piece, square) ? kings[seatOf(piece)] : piece;
  const quiet = captured || (piece && isMan(piece)) ? 0 : state.quiet + 1;
  return { ...state, board, quiet, turn: otherPlayer(state.turn), drawOffer: null };
}

function apply(state: CheckersState, move: CheckersMove, seat: Seat): CheckersState {
  if (checkersResult(state)) throw refusedMove('finished');
  if (move.type !== 'move') {
    const drawOffer = afterDrawTalk(state, move.type, seat);
    return drawOffer === 'agreed'
      ? { ...state, quiet: checkersAgreedMark, drawOffer: null }
      : { ...state, drawOffer };
  }
  needTurn(state, seat);
  const path = checkersPaths(state.board, seat).find((legal) => legal.join() === move.path.join());
  if (!path) throw refusedMove('illegal');
  return movePiece(state, path);
}

function initial(): CheckersState {
  const board = Array.from({ length: 64 }, (_, square): CheckersPiece | null => {
    const row = Math.floor(square / 8);
    if ((row + square) % 2 === 0 || row === 3 || row === 4) return null;
    return row < 3 ? 'd' : 'l';
  });
  return { kind: 'checkers', board, turn: 0, quiet: 0, drawOffer: null };
}

export const checkersRules: OpenGameRules<CheckersState, CheckersMove> = {
  kind: 'checkers',
  initial,
  toMove: (state) => (checkersResult(state) ? null : state.turn),
  mayAct: ({ drawOffer }, seat) => drawOffer === otherPlayer(seat),
  apply,
  legalMoves,
  result: checkersResult,
  view: (state) => state,
};
