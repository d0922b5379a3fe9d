/*
 * Checks the chess rules by counting the positions that follow from known set-ups, and by making
 * single moves and reading their outcome. Set-ups are written in notation and squares by name; two
 * helpers turn them into the states and numbers that the rules work on.
 */
import { describe, expect, test } from 'vitest';
import {
  applyChessMove,
  type ChessState,
  chessMovesFrom,
  isInCheck,
  isPromotionMove,
  kingSquare,
} from './chess.ts';
import { chessStart, countChessPositions, readChessPosition } from './count-chess-positions.ts';

/**
 * The notation is read only up to the castling rights, so `ep` starts as null; the two fields
 * added here complete the state.
 */
const position = (notation: string): ChessState => ({
  ...readChessPosition(notation),
  drawOffer: null,
  lastMove: null,
});
/**
 * Rows count down from 8, so e2 is 4 + 8 * (8 - 2) = 52.
 */
const square = (name: string) => 'abcdefgh'.indexOf(name.charAt(0)) + 8 * (8 - Number(name.charAt(1)));

describe('chess', () => {
  // The numbers are agreed on by chess programmers; one wrong rule changes them.
  test.each([
    ['the start', chessStart, 3, 8902],
    ['castling and pins', 'r3k2r/p1ppqpb1/bn2pnp1/3PN3/1p2P3/2N2Q1p/PPPBBPPP/R3K2R w KQkq', 3, 97_862],
    ['en passant that uncovers the king', '8/2p5/3p4/KP5r/1R3p1k/8/4P1P1/8 w -', 4, 43_238],
    ['promotion and taken rooks', 'r3k2r/Pppp1ppp/1b3nbN/nP6/BBP1P3/q4N2/Pp1P2PP/R2Q1RK1 w kq', 3, 9467],
    ['promotion with check', 'rnbq1k1r/pp1Pbppp/2p5/8/2B5/8/PPP1NnPP/RNBQK2R w KQ', 3, 62_379],
  ])('counts the positions after %s', (_, notation, moves, count) => {
    expect(countChessPositions(readChessPosition(notation), moves)).toBe(count);
  });

  test('tells what a move did', () => {
    const { board, castling } = position('r3k2r/8/8/8/3p4/8/4P3/R3K2R w KQkq');
    const step = applyChessMove(board, castling, { from: square('e2'), to: square('e4') });
    expect(step).toMatchObject({ ep: square('e3'), capture: false, pawn: true });
    // From 35 to 44 the pawn changes column onto an empty square, which makes it en passant: the
    // pawn taken stands on 44 - 8 = 36, e4.
    const passing = applyChessMove(step.board, castling, { from: square('d4'), to: square('e3') });
    expect(passing).toMatchObject({ ep: null, capture: true, pawn: true });
    expect(passing.board[square('e4')]).toBeNull();
    const corner = applyChessMove(board, castling, { from: square('h1'), to: square('h8') });
    expect(corner).toMatchObject({ capture: true, pawn: false });
    // Leaving h1 ends K and taking on h8 ends k, so one move costs both sides a right.
    expect(corner.castling).toEqual({ K: false, Q: true, k: false, q: true });
  });

  test('gives the moves of one piece as they are sent', () => {
    const state = position('3r3k/P7/8/8/8/8/3B4/3K4 w -');
    expect(chessMovesFrom(state, 0, square('a7'))).toEqual(
      ['q', 'r', 'b', 'n'].map((promo) => ({ type: 'move', from: square('a7'), to: square('a8'), promo })),
    );
    expect(isPromotionMove(state, square('a7'), square('a8'))).toBe(true);
    // The bishop is pinned: any step off the d-file opens its king to the rook on d8.
    expect(chessMovesFrom(state, 0, square('d2'))).toEqual([]);
    expect(chessMovesFrom(state, 1, square('h8'))).toEqual([]);
  });

  test('knows a king in check, and a board without one', () => {
    const state = position('3r3k/8/8/8/8/8/8/3K4 w -');
    expect([isInCheck(state, 0), isInCheck(state, 1)]).toEqual([true, false]);
    // The missing king's square is -1, for which the step tables give no cells, so nothing attacks
    // it.
    const kingless = position('3r4/8/8/8/8/8/8/8 w -');
    expect([kingSquare(kingless, 0), isInCheck(kingless, 0)]).toEqual([-1, false]);
  });
});
