/*
 * Runs the checkers rules as a pure state machine: each test sets up a position, asks for its
 * legal moves or applies one, and compares the returned state or result. Squares count from 0 in
 * the top-left corner, eight to a row, so a step changes the number by 7 or 9 and a jump by 14 or
 * 18. No state is shared between tests.
 */
import { describe, expect, test } from 'vitest';
import {
  type CheckersPiece,
  type CheckersState,
  findCheckersJumps,
  checkersRules as rules,
} from './checkers.ts';

/**
 * Squares that are not named are empty; unless `more` says otherwise, dark is to move, `quiet` is
 * 0 and no draw is offered.
 */
const game = (pieces: Record<number, CheckersPiece>, more: Partial<CheckersState> = {}): CheckersState => ({
  ...rules.initial(),
  board: Array.from({ length: 64 }, (_, square) => pieces[square] ?? null),
  ...more,
});
const move = (...path: number[]) => ({ type: 'move', path }) as const;
const illegal = expect.objectContaining({ message: 'That move is not allowed.', code: 'illegal' });

describe('checkers', () => {
  test('starts with twelve men a side and seven moves for dark', () => {
    const { board } = rules.initial();
    expect(board.map((piece) => piece ?? '.').join('')).toBe(
      '.d.d.d.dd.d.d.d..d.d.d.d................l.l.l.l..l.l.l.ll.l.l.l.',
    );
    // The men on 17, 19 and 21 have two steps each, the one on 23 at the edge has one; the offer
    // of a draw comes on top.
    expect(rules.legalMoves(rules.initial(), 0)).toHaveLength(7 + 1);
  });

  test('who can capture must, and to the end', () => {
    const state = game({ 1: 'd', 10: 'l', 28: 'l', 7: 'd', 62: 'l' });
    expect(rules.legalMoves(state, 0)).toEqual([move(1, 19, 37), { type: 'draw_offer' }]);
    expect(() => rules.apply(state, move(7, 14), 0)).toThrow(illegal);
    // Only paths followed to their end are legal, so stopping at 19 with 28 still to capture
    // matches none.
    expect(() => rules.apply(state, move(1, 19), 0)).toThrow(illegal);
    expect(rules.apply(state, move(1, 19, 37), 0)).toEqual(game({ 37: 'd', 7: 'd', 62: 'l' }, { turn: 1 }));
    expect(state.board[10]).toBe('l');
  });

  test('a man that jumps to the last row stops there as a king', () => {
    // From 60 a king could go on over 53 to 46, but the crowning ends the move.
    const state = game({ 42: 'd', 51: 'l', 53: 'l', 1: 'l' }, { quiet: 7 });
    const next = rules.apply(state, move(42, 60), 0);
    expect(next).toEqual(game({ 60: 'D', 53: 'l', 1: 'l' }, { turn: 1 }));
  });

  test('a king may jump in a circle, back to where it stood', () => {
    // The king's own square counts as free for landing, though the board still shows it there.
    const circle = game({ 10: 'D', 19: 'l', 35: 'l', 33: 'l', 17: 'l' });
    expect(findCheckersJumps(circle.board, 10)).toEqual([
      [10, 24, 42, 28, 10],
      [10, 28, 42, 24, 10],
    ]);
    expect(rules.apply(circle, move(10, 28, 42, 24, 10), 0).board).toEqual(game({ 10: 'D' }).board);
  });

  test('eighty quiet moves are a draw', () => {
    const kings = { 1: 'D', 62: 'L', 8: 'd' } as const;
    const state = game(kings, { quiet: 79 });
    const drawn = rules.apply(state, move(1, 10), 0);
    expect(rules.result(drawn)).toEqual({ outcome: 'draw', winner: null, reason: 'quiet' });
    expect(rules.toMove(drawn)).toBeNull();
    expect(rules.apply(state, move(8, 17), 0).quiet).toBe(0);
  });

  test('who cannot move loses', () => {
    // The step to 14 is blocked, and so is the jump over it, by the man on 21.
    const stuck = game({ 7: 'd', 14: 'l', 21: 'l' });
    expect(rules.result(stuck)).toEqual({ outcome: 'win', winner: 1, reason: 'no_moves' });
  });

  test('a draw is offered, answered by the other side or withdrawn by a move', () => {
    const offered = rules.apply(rules.initial(), { type: 'draw_offer' }, 0);
    expect(rules.legalMoves(offered, 1)).toEqual([{ type: 'draw_accept' }, { type: 'draw_decline' }]);
    expect(rules.legalMoves(offered, 0)).not.toContainEqual({ type: 'draw_offer' });
    expect(() => rules.apply(offered, { type: 'draw_accept' }, 0)).toThrow(illegal);
    expect(() => rules.apply(offered, { type: 'draw_offer' }, 0)).toThrow(illegal);
    expect(rules.apply(offered, { type: 'draw_decline' }, 1)).toEqual(rules.initial());
    expect(rules.apply(offered, move(17, 24), 0).drawOffer).toBeNull();

    const agreed = rules.apply(offered, { type: 'draw_accept' }, 1);
    expect(rules.result(agreed)).toEqual({ outcome: 'draw', winner: null, reason: 'agreed' });
    expect(() => rules.apply(agreed, move(17, 24), 0)).toThrow(expect.objectContaining({ code: 'finished' }));
  });
});
