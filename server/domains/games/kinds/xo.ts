/*
 * Plays three in a row on nine cells, with '' for an empty one; seat 0 marks X and seat 1 marks O.
 */
import { type XoMark, xoWinningLine } from '#shared/games/boards.ts';
import { type GameRules, needTurn, otherPlayer, refusedMove, type Seat } from '#shared/games/game-rules.ts';
import type { GameBoards } from '#shared/records/games.ts';
import type { TwoPlayerMove } from '#shared/rules/games.ts';

type State = { cells: XoMark[]; turn: Seat };

const marks = ['X', 'O'] as const;

export const xoRules: GameRules<State, TwoPlayerMove<'xo'>, GameBoards['xo']> = {
  kind: 'xo',
  initial: () => ({ cells: Array.from({ length: 9 }, () => ''), turn: 0 }),
  toMove: ({ turn }) => turn,
  apply: (state, { cell }, seat) => {
    needTurn(state, seat);
    // A cell outside the board is undefined and so refused as well.
    if (state.cells[cell] !== '') throw refusedMove('illegal');
    return { cells: state.cells.with(cell, marks[seat]), turn: otherPlayer(seat) };
  },
  result: ({ cells }) => {
    const [first] = xoWinningLine(cells);
    // The mark in the line names the winner. Lines come before the full board, so a ninth mark
    // that completes one wins instead of drawing.
    if (first !== undefined) return { outcome: 'win', winner: cells[first] === 'X' ? 0 : 1, reason: 'line' };
    return cells.includes('') ? null : { outcome: 'draw', winner: null, reason: 'full' };
  },
  view: ({ cells }) => ({ cells }),
};
