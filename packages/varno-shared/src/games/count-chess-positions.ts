/** Counts positions to compare the move rules with the numbers that chess programmers agree on. */
import { applyChessMove, type ChessPiece, type ChessState, legalChessMoves } from './chess.ts';
import { otherPlayer } from './game-rules.ts';

type Position = Pick<ChessState, 'board' | 'turn' | 'castling' | 'ep'>;

export const chessStart = 'rnbqkbnr/pppppppp/8/8/8/8/PPPPPPPP/RNBQKBNR w KQkq';

/** Reads a position in Forsyth–Edwards notation up to its castling rights. */
export function readChessPosition(notation: string): Position {
  const [rows = '', side, rights = ''] = notation.split(' ');
  const board = rows
    .replaceAll('/', '')
    .split('')
    .flatMap((sign) =>
      Number(sign) ? Array.from({ length: Number(sign) }, () => null) : [sign as ChessPiece],
    );
  const may = (right: string) => rights.includes(right);
  const castling = { K: may('K'), Q: may('Q'), k: may('k'), q: may('q') };
  return { board, turn: side === 'w' ? 0 : 1, castling, ep: null };
}

/** How many positions can stand on the board after that many moves, counting each way to reach them. */
export function countChessPositions({ board, turn, castling, ep }: Position, moves: number): number {
  const legal = legalChessMoves(board, turn, castling, ep);
  if (moves === 1) return legal.length;
  return legal.reduce((count, move) => {
    const next = applyChessMove(board, castling, move);
    return count + countChessPositions({ ...next, turn: otherPlayer(turn) }, moves - 1);
  }, 0);
}
