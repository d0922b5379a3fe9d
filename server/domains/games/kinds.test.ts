/*
 * Plays games of several kinds through `rulesOf` from short lists of moves, then checks results,
 * refusals and what each viewer gets to see. The small helpers at the top turn readable notation
 * into move objects, and `play` folds them over a position, each call of `apply` getting what the
 * one before returned. Draws that would take many moves to reach are tested on chess positions
 * built by hand instead. No stored game is involved.
 */
import { expect, test } from 'vitest';
import type { ChessPiece } from '#shared/games/chess.ts';
import type { Seat } from '#shared/games/game-rules.ts';
import type { GameBoards } from '#shared/records/games.ts';
import type { TwoPlayerKind } from '#shared/vocabulary/games.ts';
import { chessRules } from './kinds/chess.ts';
import { codeHints } from './kinds/code.ts';
import { mancalaRules } from './kinds/mancala.ts';
import { mayMove, type Position, rulesOf } from './kinds.ts';

/** Each move is made by whoever may. */
const play = (kind: TwoPlayerKind, moves: readonly object[], from?: Position): Position =>
  moves.reduce<Position>(
    (position, move) => rulesOf(kind).apply(position, move, mayMove(kind, position, 0) ? 0 : 1),
    from ?? rulesOf(kind).initial(),
  );
const resultOf = (kind: TwoPlayerKind, moves: readonly object[]) => rulesOf(kind).result(play(kind, moves));

/**
 * Seats are not named in these lists: `play` works out who moves, so in a game of strict turns
 * every other cell belongs to seat 0.
 */
const cells = (...played: number[]) => played.map((cell) => ({ cell }));
const line = (dir: 'h' | 'v', r: number, c: number) => ({ dir, r, c });
/**
 * Squares count from a8 as 0 to h1 as 63: `e2` is 4 + 8 * (8 - 2) = 52. Only the first two
 * characters are read, so a whole move such as `e2e4` gives its starting square.
 */
const square = (name: string) => 'abcdefgh'.indexOf(name[0] ?? '') + 8 * (8 - Number(name[1]));
/** `e2e4 e7e5` */
const chess = (moves: string) =>
  moves.split(' ').map((move) => ({ type: 'move', from: square(move), to: square(move.slice(2)) }));
/**
 * Both sides bring a knight out and back, so four moves lead to the position they began with.
 */
const knights = 'g1f3 g8f6 f3g1 f6g8';
/**
 * One ship starts in each of five rows of ten cells. Both players can use the same cells, as each
 * has a sea of their own.
 */
const fleet = (first: number) => ({
  type: 'place',
  ships: [0, 10, 20, 30, 40].map((row) => ({ cell: first + row, dir: 'h' })),
});
const code = (type: 'set' | 'guess', ...colours: number[]) => ({ type, code: colours });
const eachWay = (size: number, other: number) => [...Array(size * other).keys()];
/**
 * There are 5 rows of 4 horizontal lines and 4 rows of 5 vertical ones, 40 in all. For `h`, 7
 * becomes row 1, column 3. The horizontal ones come first, so boxes close only in the second half.
 */
const allLines = (['h', 'v'] as const).flatMap((dir) =>
  eachWay(dir === 'h' ? 5 : 4, dir === 'h' ? 4 : 5).map((at) =>
    line(dir, Math.floor(at / (dir === 'h' ? 4 : 5)), at % (dir === 'h' ? 4 : 5)),
  ),
);

// A row with null must leave the game open: in the second game of `five`, cell 3 joins 0 to 2 with
// 4 and 5, and six in a row do not win. In `code`, seat 1 needs two guesses and seat 0 needs one,
// so seat 0 wins.
test.each<[string, TwoPlayerKind, readonly object[], object | null]>([
  ['three in a row', 'xo', cells(0, 3, 1, 4, 2), { winner: 0, reason: 'line' }],
  ['a full grid', 'xo', cells(4, 0, 2, 6, 3, 5, 1, 7, 8), { outcome: 'draw', reason: 'full' }],
  ['all boxes', 'dots', allLines, { reason: 'boxes' }],
  ['five in a row', 'five', cells(0, 20, 1, 21, 2, 22, 3, 23, 4), { winner: 0, reason: 'line' }],
  ['six in a row', 'five', cells(0, 20, 1, 22, 2, 24, 4, 26, 5, 28, 3), null],
  [
    'no disc of one side',
    'flip',
    [44, 29, 20, 45, 38, 43, 52, 37, 34].map((cell) => ({ type: 'place', cell })),
    { winner: 0, reason: 'score' },
  ],
  [
    'two wins, and a tie in between',
    'rps',
    ['rock', 'paper', 'rock', 'rock', 'scissors', 'rock'].map((pick) => ({ pick })),
    { winner: 1, reason: 'rounds' },
  ],
  [
    'the fewer guesses',
    'code',
    [
      code('set', 0, 0, 1, 2),
      code('guess', 5, 5, 5, 5),
      code('guess', 0, 0, 1, 2),
      code('set', 3, 3, 3, 3),
      code('guess', 3, 3, 3, 3),
    ],
    { winner: 0, reason: 'tries' },
  ],
  ['checkmate', 'chess', chess('f2f3 e7e5 g2g4 d8h4'), { winner: 1, reason: 'checkmate' }],
  [
    'stalemate',
    'chess',
    chess('e2e3 a7a5 d1h5 a8a6 h5a5 h7h5 h2h4 a6h6 a5c7 f7f6 c7d7 e8f7 d7b7 d8d3 b7b8 d3h7 b8c8 f7g6 c8e6'),
    { outcome: 'draw', reason: 'stalemate' },
  ],
  ['the same position twice', 'chess', chess(knights), null],
  ['three times', 'chess', chess(`${knights} ${knights}`), { outcome: 'draw', reason: 'repetition' }],
  // Once a king has moved, the position is another one, though every piece stands where it stood.
  ['with other rights to castle', 'chess', chess(`e2e4 e7e5 e1e2 e8e7 e2e1 e7e8 ${knights}`), null],
])('%s ends a game of %s, or does not', (_, kind, moves, result) => {
  const ended = resultOf(kind, moves);
  // `toMatchObject` ignores fields that a row leaves out, so the row with all boxes checks the
  // reason and not who won.
  if (result === null) expect(ended).toBeNull();
  else expect(ended).toMatchObject(result);
});

/**
 * Puts a few pieces on an otherwise empty board, with seat 0 to move. `seen` still holds the one
 * key of the usual start, which is harmless here: a single entry is neither a repetition nor a
 * long quiet stretch.
 */
const bare = (pieces: Readonly<Record<string, ChessPiece>>) => ({
  ...chessRules.initial(),
  board: Array.from({ length: 64 }, (_, at) => {
    const found = Object.entries(pieces).find(([name]) => square(name) === at);
    return found?.[1] ?? null;
  }),
  castling: { K: false, Q: false, k: false, q: false },
});

// The expected reason is undefined where play goes on, because `result` then gives null. c1 and f8
// have the same colour, c1 and f1 do not.
test.each<[string, Record<string, ChessPiece>, string | undefined]>([
  ['two kings', { e1: 'K', e8: 'k' }, 'material'],
  ['a knight', { e1: 'K', e8: 'k', b1: 'N' }, 'material'],
  ['bishops on one colour', { e1: 'K', e8: 'k', c1: 'B', f8: 'b' }, 'material'],
  ['bishops on both', { e1: 'K', e8: 'k', c1: 'B', f1: 'B' }, undefined],
  ['two knights', { e1: 'K', e8: 'k', b1: 'N', g1: 'N' }, undefined],
  ['a pawn', { e1: 'K', e8: 'k', a2: 'P' }, undefined],
])('%s: enough to mate, or a draw', (_, pieces, reason) => {
  expect(chessRules.result(bare(pieces))?.reason).toBe(reason);
});

test('fifty moves of each side without a capture or a pawn are a draw', () => {
  // The rook matters: without it the draw for too little material would come first.
  const position = bare({ e1: 'K', e8: 'k', a1: 'R' });
  // Every key differs, so that repetition cannot end the game before the count does.
  const seen = (count: number) => Array.from({ length: count }, (_, at) => `${at}`);
  expect(chessRules.result({ ...position, seen: seen(100) })).toBeNull();
  expect(chessRules.result({ ...position, seen: seen(101) })?.reason).toBe('fifty');
});

test('who closes a box goes on, and only lines on the grid can be drawn', () => {
  // Three sides of the first box, drawn by seats 0, 1 and 0. Seat 1 then draws the fourth, owns
  // the box and keeps the turn.
  const open = play('dots', [line('h', 0, 0), line('h', 1, 0), line('v', 0, 0)]);
  expect(rulesOf('dots').toMove(open)).toBe(1);
  const closed = play('dots', [line('v', 0, 1)], open);
  expect(rulesOf('dots').toMove(closed)).toBe(1);
  expect((rulesOf('dots').view(closed, null) as GameBoards['dots']).boxes[0]?.[0]).toBe(1);
  // Column 4 does not exist for horizontal lines, nor row 4 for vertical ones; the last line is on
  // the grid but already drawn.
  for (const off of [line('h', 0, 4), line('v', 4, 0), line('v', 0, 1)]) {
    expect(() => play('dots', [off], closed)).toThrow('not allowed');
  }
});

test('nobody passes who can place a disc', () => {
  expect(() => play('flip', [{ type: 'pass' }])).toThrow('not allowed');
});

test('seeds: another turn, a capture, and no seed is ever lost', () => {
  const { apply, initial, result } = mancalaRules;
  // The seeds of pit 2 go into pits 3, 4 and 5 and then the player's own store, and a last seed in
  // the store gives another turn.
  expect(apply(initial(), { pit: 2 }, 0)).toMatchObject({ turn: 0, stores: [1, 0] });
  // The single seed of pit 0 lands in pit 1, opposite pit 4 of the other side. It is taken along
  // with the five, so the store grows from 20 to 26.
  const state = {
    pits: [
      [1, 0, 0, 0, 0, 2],
      [0, 0, 0, 0, 5, 1],
    ],
    stores: [20, 19],
    turn: 0,
  } as const;
  // The last seed falls into an empty pit, and takes the five that lie opposite.
  expect(apply(state, { pit: 0 }, 0)).toMatchObject({ turn: 1, stores: [26, 19] });
  let [position, moves] = [initial(), 0];
  while (!result(position)) {
    const { turn, pits } = position;
    // Indexes of the pits that hold seeds, since an empty one would be no move.
    const full = pits[turn].flatMap((seeds, pit) => (seeds > 0 ? pit : []));
    // Multiplying by 7 varies the choice without chance, so a failure comes back on each run: at
    // move 1 with six full pits, 7 % 6 picks the second.
    position = apply(position, { pit: full[(moves * 7) % full.length] ?? 0 }, turn);
    moves += 1;
    const seeds = [...position.pits.flat(), ...position.stores];
    expect(seeds.reduce((sum, one) => sum + one, 0)).toBe(48);
  }
  // Seeds left on the board when the game ends must have gone to the stores too, or the final
  // count would miss them.
  expect(position.pits.flat().every((seeds) => seeds === 0)).toBe(true);
});

// Columns are the code, the guess, and the expected `exact` and `colour`. In the second row the
// code holds no 1, so three of the four pegs earn nothing.
test.each([
  [[0, 0, 1, 2], [0, 1, 0, 0], 1, 2],
  [[0, 0, 0, 0], [0, 1, 1, 1], 1, 0],
  [[0, 1, 2, 3], [3, 2, 1, 0], 0, 4],
  [[0, 1, 2, 3], [0, 1, 2, 3], 4, 0],
])('hints for %j when somebody guesses %j', (set, guess, exact, colour) => {
  expect(codeHints(set, guess)).toEqual({ exact, colour });
});

test('picks, codes and ships afloat are seen by their owner alone', () => {
  const view = (kind: TwoPlayerKind, moves: readonly object[], viewer: Seat | null) =>
    rulesOf(kind).view(play(kind, moves), viewer);
  const picked = [{ pick: 'rock' }];
  expect(view('rps', picked, 0)).toMatchObject({ rounds: [{ picks: ['rock', null] }] });
  // Seat 1 is the opponent and null somebody who only watches. `hidden` tells them that a pick was
  // made, while null means that there is none yet.
  for (const viewer of [1, null] as const) {
    expect(view('rps', picked, viewer)).toMatchObject({ rounds: [{ picks: ['hidden', null] }] });
    expect(view('code', [code('set', 0, 1, 2, 3)], viewer)).toMatchObject({ rounds: [{ code: null }] });
  }
  // Ships of 5, 4, 3, 3 and 2; the last one is sunk.
  const shots = cells(40, 99, 41).map(({ cell }) => ({ type: 'fire', cell }));
  // Seat 0 fires at 40 and 41, where the ship of two lies, and seat 1 at 99 in between, where
  // there is none.
  const battle = [fleet(0), fleet(0), ...shots];
  const sunk = [{ cells: [40, 41], sunk: true }];
  expect((view('fleet', battle, 0) as GameBoards['fleet']).ships[0]).toHaveLength(5);
  expect((view('fleet', battle, 0) as GameBoards['fleet']).ships[1]).toEqual(sunk);
  // Somebody watching gets no ship of seat 0, as all of them are afloat, but does get the sunk one
  // of seat 1.
  expect((view('fleet', battle, null) as GameBoards['fleet']).ships).toEqual([[], sunk]);
});
