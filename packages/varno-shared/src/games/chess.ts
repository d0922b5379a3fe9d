/**
 * The moves of chess. Squares are numbered row by row from a8 (0) to h1 (63). Seat 0 plays white, whose pieces
 * are the capital letters.
 */
import type { TwoPlayerMove } from '../rules/games.ts';
import { type ChessPromotion, chessPromotions } from '../vocabulary/games.ts';
import { otherPlayer, type Seat } from './game-rules.ts';
import { cellsAlong, chessboard, neighbourSteps, type Step } from './grid.ts';

export type ChessPiece = 'K' | 'Q' | 'R' | 'B' | 'N' | 'P' | 'k' | 'q' | 'r' | 'b' | 'n' | 'p';
export type ChessBoard = readonly (ChessPiece | null)[];

/** Whether a side may still castle towards its king's or its queen's side. */
type ChessCastling = { K: boolean; Q: boolean; k: boolean; q: boolean };

export type ChessState = {
  board: ChessBoard;
  turn: Seat;
  castling: ChessCastling;
  /** The square that a pawn passed over in the last move: there it may be taken en passant. */
  ep: number | null;
  /** The seat that offered a draw and waits for the answer. */
  drawOffer: Seat | null;
  lastMove: { from: number; to: number } | null;
};

export type ChessMove = { from: number; to: number; promo?: ChessPromotion };

export type ChessMoveOutcome = {
  board: ChessBoard;
  castling: ChessCastling;
  ep: number | null;
  capture: boolean;
  pawn: boolean;
};

const squares = [...Array(64).keys()];

/** Works something out once for every square; a square off the board has none of it. */
function forEachSquare<Entry>(entriesOf: (square: number) => Entry[]): (square: number) => Entry[] {
  const table = squares.map(entriesOf);
  return (square) => table[square] ?? [];
}

const singleSteps = (steps: readonly Step[]) =>
  forEachSquare((square) => steps.flatMap((step) => cellsAlong(chessboard, square, step).slice(0, 1)));

const linesToEdge = (steps: readonly Step[]) =>
  forEachSquare((square) => steps.map((step) => cellsAlong(chessboard, square, step)));

const knightSteps = singleSteps([
  [-2, -1],
  [-2, 1],
  [-1, -2],
  [-1, 2],
  [1, -2],
  [1, 2],
  [2, -1],
  [2, 1],
]);
const kingSteps = singleSteps(neighbourSteps);
const straightLines = linesToEdge([
  [-1, 0],
  [1, 0],
  [0, -1],
  [0, 1],
]);
const diagonalLines = linesToEdge([
  [-1, -1],
  [-1, 1],
  [1, -1],
  [1, 1],
]);

const whitePawn = {
  ahead: -8,
  firstRow: 6,
  takes: singleSteps([
    [-1, -1],
    [-1, 1],
  ]),
};
const blackPawn = {
  ahead: 8,
  firstRow: 1,
  takes: singleSteps([
    [1, -1],
    [1, 1],
  ]),
};
const pawnOf = (seat: Seat) => (seat === 0 ? whitePawn : blackPawn);

const rowOf = (square: number) => Math.floor(square / 8);
/** Capital letters come before small ones. */
const seatOf = (piece: ChessPiece): Seat => (piece < 'a' ? 0 : 1);

export function isSquareAttacked(board: ChessBoard, square: number, seat: Seat): boolean {
  const holds = (from: number | undefined, kinds: string) => {
    const piece = from === undefined ? null : board[from];
    return !!piece && seatOf(piece) === seat && kinds.includes(piece.toLowerCase());
  };
  const firstPiece = (line: number[]) => line.find((from) => board[from] !== null);
  return (
    // A pawn attacks a square from where a pawn of the other side on that square would attack it.
    pawnOf(otherPlayer(seat))
      .takes(square)
      .some((from) => holds(from, 'p')) ||
    knightSteps(square).some((from) => holds(from, 'n')) ||
    kingSteps(square).some((from) => holds(from, 'k')) ||
    straightLines(square).some((line) => holds(firstPiece(line), 'rq')) ||
    diagonalLines(square).some((line) => holds(firstPiece(line), 'bq'))
  );
}

function pawnTargets(board: ChessBoard, from: number, seat: Seat, ep: number | null): number[] {
  const { ahead, firstRow, takes } = pawnOf(seat);
  const steps = rowOf(from) === firstRow ? [from + ahead, from + 2 * ahead] : [from + ahead];
  const blocked = steps.findIndex((to) => board[to] !== null);
  const captures = takes(from).filter((to) => board[to] || to === ep);
  return [...(blocked === -1 ? steps : steps.slice(0, blocked)), ...captures];
}

/** Neither the king's square nor those it crosses may be attacked. */
function castlingTargets(board: ChessBoard, from: number, seat: Seat, castling: ChessCastling): number[] {
  const home = seat === 0 ? 60 : 4;
  const rook = seat === 0 ? 'R' : 'r';
  const [kingSide, queenSide] = seat === 0 ? [castling.K, castling.Q] : [castling.k, castling.q];
  const isSafe = (square: number) => !isSquareAttacked(board, square, otherPlayer(seat));
  const isOpen = (square: number) => board[square] === null && isSafe(square);
  if (from !== home || !isSafe(home)) return [];

  const targets: number[] = [];
  if (kingSide && board[home + 3] === rook && isOpen(home + 1) && isOpen(home + 2)) {
    targets.push(home + 2);
  }
  // The rook's way must be free too, but only the king's must be safe.
  const rookPasses = board[home - 4] === rook && board[home - 3] === null;
  if (queenSide && rookPasses && isOpen(home - 1) && isOpen(home - 2)) targets.push(home - 2);
  return targets;
}

function targetsOf(
  board: ChessBoard,
  from: number,
  piece: ChessPiece,
  castling: ChessCastling,
  ep: number | null,
): number[] {
  const slide = (line: number[]) => {
    const end = line.findIndex((to) => board[to] !== null);
    return end === -1 ? line : line.slice(0, end + 1);
  };
  switch (piece.toLowerCase()) {
    case 'p':
      return pawnTargets(board, from, seatOf(piece), ep);
    case 'n':
      return knightSteps(from);
    case 'k':
      return [...kingSteps(from), ...castlingTargets(board, from, seatOf(piece), castling)];
    case 'r':
      return straightLines(from).flatMap(slide);
    case 'b':
      return diagonalLines(from).flatMap(slide);
    default:
      return [...straightLines(from), ...diagonalLines(from)].flatMap(slide);
  }
}

/** Whether a move needs a piece to promote to. */
export function isPromotionMove({ board }: Pick<ChessState, 'board'>, from: number, to: number): boolean {
  return (board[from] === 'P' && rowOf(to) === 0) || (board[from] === 'p' && rowOf(to) === 7);
}

/** Every move of a side, also those that would leave its king attacked. */
export function listChessMoves(
  board: ChessBoard,
  seat: Seat,
  castling: ChessCastling,
  ep: number | null,
): ChessMove[] {
  return squares.flatMap((from) => {
    const piece = board[from];
    if (!piece || seatOf(piece) !== seat) return [];
    const isOwn = (to: number) => {
      const other = board[to];
      return !!other && seatOf(other) === seat;
    };
    return targetsOf(board, from, piece, castling, ep)
      .filter((to) => !isOwn(to))
      .flatMap((to): ChessMove[] =>
        isPromotionMove({ board }, from, to)
          ? chessPromotions.map((promo) => ({ from, to, promo }))
          : [{ from, to }],
      );
  });
}

/** The rights that end when a piece leaves or is taken on a corner. */
const cornerRights: Readonly<Record<number, keyof ChessCastling>> = { 63: 'K', 56: 'Q', 7: 'k', 0: 'q' };

function castlingAfter(before: ChessCastling, piece: ChessPiece | null, move: ChessMove): ChessCastling {
  const castling = { ...before };
  if (piece === 'K') castling.K = castling.Q = false;
  if (piece === 'k') castling.k = castling.q = false;
  for (const square of [move.from, move.to]) {
    const right = cornerRights[square];
    if (right) castling[right] = false;
  }
  return castling;
}

/** Makes a move of `listChessMoves`. */
export function applyChessMove(
  before: ChessBoard,
  castling: ChessCastling,
  move: ChessMove,
): ChessMoveOutcome {
  const { from, to, promo } = move;
  const board = [...before];
  const piece = board[from] ?? null;
  const isWhite = piece !== null && seatOf(piece) === 0;
  const pawn = piece === 'P' || piece === 'p';
  const enPassant = pawn && (to - from) % 8 !== 0 && board[to] === null;
  const capture = enPassant || board[to] !== null;

  board[from] = null;
  board[to] = piece;
  if (promo) board[to] = isWhite ? (promo.toUpperCase() as ChessPiece) : promo;
  if (enPassant) board[isWhite ? to + 8 : to - 8] = null;
  if ((piece === 'K' || piece === 'k') && Math.abs(to - from) === 2) {
    const [corner, beside] = to > from ? [from + 3, to - 1] : [from - 4, to + 1];
    board[beside] = board[corner] ?? null;
    board[corner] = null;
  }
  return {
    board,
    castling: castlingAfter(castling, piece, move),
    ep: pawn && Math.abs(to - from) === 16 ? (from + to) / 2 : null,
    capture,
    pawn,
  };
}

/** The square of a side's king, or -1 on a board without it. */
export const kingSquare = ({ board }: Pick<ChessState, 'board'>, seat: Seat): number =>
  board.indexOf(seat === 0 ? 'K' : 'k');

export const isInCheck = (state: Pick<ChessState, 'board'>, seat: Seat): boolean =>
  isSquareAttacked(state.board, kingSquare(state, seat), otherPlayer(seat));

export function legalChessMoves(
  board: ChessBoard,
  seat: Seat,
  castling: ChessCastling,
  ep: number | null,
): ChessMove[] {
  return listChessMoves(board, seat, castling, ep).filter(
    (move) => !isInCheck(applyChessMove(board, castling, move), seat),
  );
}

/** The legal moves of the piece on a square, as they are sent. */
export function chessMovesFrom(state: ChessState, seat: Seat, square: number): TwoPlayerMove<'chess'>[] {
  if (state.turn !== seat) return [];
  return legalChessMoves(state.board, seat, state.castling, state.ep).flatMap((move) =>
    move.from === square ? [{ type: 'move', ...move }] : [],
  );
}
