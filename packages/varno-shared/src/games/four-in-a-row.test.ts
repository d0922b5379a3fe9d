/*
 * Checks wins, draws and refused moves of four in a row. Positions come either from played
 * columns, which go through `apply` and its checks, or from drawn rows, which skip them and so can
 * show any pattern of discs.
 */
import { expect, test } from 'vitest';
import { type FourInARowState, fourInARowRules as rules } from './four-in-a-row.ts';
import type { Seat } from './game-rules.ts';

/**
 * Each digit is a column, and the seat is read from the state, so the seats alternate from seat 0.
 */
const play = (columns: string, state = rules.initial()): FourInARowState =>
  columns.split('').reduce((next, col) => rules.apply(next, { col: Number(col) }, next.turn), state);

/** Rows from the top, as they look. */
const frame = (...rows: string[]): FourInARowState => ({
  kind: 'four',
  grid: rows
    .toReversed()
    .map((row) => row.split('').map((disc) => (disc === '.' ? null : (Number(disc) as Seat)))),
  turn: 0,
});

test.each([
  ['along a row', '0011223'],
  ['up a column', '0101010'],
  ['to the upper right', '01122323363'],
  ['to the upper left', '65544343303'],
])('four %s win', (_, columns) => {
  // In 0011223 seat 0 has the first, third, fifth and seventh digits: columns 0 to 3 of the bottom
  // row.
  const state = play(columns);
  expect(rules.result(state)).toEqual({ outcome: 'win', winner: 0, reason: 'line' });
  expect(rules.toMove(state)).toBeNull();
  expect(rules.legalMoves(state, 1)).toEqual([]);
  // It is seat 1's turn after the win, so only the end of the game can refuse this move.
  expect(() => rules.apply(state, { col: 6 }, 1)).toThrow(
    expect.objectContaining({ name: 'GameRuleError', message: 'This game is over.', code: 'finished' }),
  );
});

test('a line does not go on at the other edge', () => {
  // These discs have the consecutive numbers 5, 6, 7 and 8, but lie in two rows.
  expect(rules.result(frame('.......', '.......', '.......', '.......', '00.....', '.....00'))).toBeNull();
});

test('a full frame is a draw, unless its last disc made a line', () => {
  const rows = ['1100110', '0011001', '1100110', '0011001', '1100110'];
  expect(rules.result(frame('.011001', ...rows))).toBeNull();
  expect(rules.result(frame('0011001', ...rows))).toEqual({ outcome: 'draw', winner: null, reason: 'full' });
  // The top row starts with four of seat 0, and a line counts before a full frame.
  expect(rules.result(frame('0000110', ...rows))?.reason).toBe('line');
});

test('a full column takes no more discs', () => {
  const state = play('333333');
  expect(rules.legalMoves(state, 0).map(({ col }) => col)).toEqual([0, 1, 2, 4, 5, 6]);
  expect(() => rules.apply(state, { col: 3 }, 0)).toThrow(
    expect.objectContaining({ message: 'That move is not allowed.', code: 'illegal' }),
  );
  // Six discs make it seat 0's turn again, so seat 1 is refused even in a free column.
  expect(() => rules.apply(state, { col: 0 }, 1)).toThrow(
    expect.objectContaining({ message: 'It is not your turn.', code: 'not_your_turn' }),
  );
});
