/*
 * Checks the words on a game card: the badge, the line about the result and the line about the
 * players. Each case changes a few fields of one basic game, in which Ann sits at seat 0, Ben at
 * seat 1, and the viewer is Ann with the move. The expected texts are the English ones.
 */
import { expect, test } from 'vitest';
import type { ChatGame, GameBoards, GameResult } from '#shared/records/games.ts';
import type { TwoPlayerKind } from '#shared/vocabulary/games.ts';
import { gameStatus, metaText, resultText } from './game-words.ts';

/**
 * `more` comes last and so replaces any default. The cast is needed because only the fields that
 * the texts read are filled in.
 */
const gameWith = ({ kind = 'chess', ...more }: Partial<Record<keyof ChatGame, unknown>>): ChatGame =>
  ({
    kind,
    state: 'playing',
    host: { name: 'Ann' },
    opponent: { name: 'Ben' },
    openInvite: false,
    me: 0,
    toMove: 0,
    moveCount: 3,
    result: null,
    ...more,
  }) as unknown as ChatGame;

/**
 * One round with the picks in order of seat. `toMove` is null because both pick at the same time.
 */
const rps = (...picks: GameBoards['rps']['rounds'][number]['picks']) => ({
  kind: 'rps',
  toMove: null,
  board: { rounds: [{ picks, winner: null }] },
});
const placing = { kind: 'fleet', board: { phase: 'placing' } };
/**
 * Ann sets the code in this round, so whether a row is about setting or guessing depends on
 * `toMove` alone.
 */
const code = { kind: 'code', board: { rounds: [{ setter: 0 }] } };

test.each<[string, string | undefined, Parameters<typeof gameWith>[0]]>([
  ['Waiting for Ben', 'sky', { state: 'invited' }],
  ['Open to anyone here', 'sky', { state: 'invited', opponent: null, openInvite: true }],
  ['Your move', 'good', {}],
  ["Ben's move", 'sky', { toMove: 1 }],
  ["Ann's move", 'sky', { me: null }],
  ['Both place ships', 'sky', { ...placing, toMove: null }],
  ['Place your ships', 'good', placing],
  ['Waiting for Ben to place', 'sky', { ...placing, toMove: 1 }],
  ['You set the code', 'good', code],
  ['Ann sets the code', 'sky', { ...code, me: 1 }],
  ['Your guess', 'good', { ...code, me: 1, toMove: 1 }],
  ['Ben guesses', 'sky', { ...code, toMove: 1 }],
  ['Both pick', 'sky', rps(null, 'hidden')],
  ['Waiting for Ben', 'sky', rps('rock', null)],
  ['Finished', undefined, { state: 'finished' }],
])('the badge says “%s”', (text, tone, game) => {
  // `toEqual` takes a missing `tone` for an undefined one, which the row for a finished game
  // relies on.
  expect(gameStatus(gameWith(game))).toEqual({ text, tone });
});

// The reason `line` stands here with two kinds of game, as its wording depends on the kind. The
// resigned game has no reason and shows the bare outcome.
test.each<[string, TwoPlayerKind, GameResult]>([
  ['Ben won by checkmate', 'chess', { outcome: 'win', winner: 1, reason: 'checkmate' }],
  ['Ann won by three in a row', 'xo', { outcome: 'win', winner: 0, reason: 'line' }],
  ['Ann won by five in a row', 'five', { outcome: 'win', winner: 0, reason: 'line' }],
  ['Draw - 40 moves without a capture', 'checkers', { outcome: 'draw', winner: null, reason: 'quiet' }],
  ['Ben won, Ann resigned', 'xo', { outcome: 'resigned', winner: 1, reason: null }],
  ['Invitation expired', 'xo', { outcome: 'expired', winner: null, reason: null }],
])('“%s”', (text, kind, result) => {
  expect(resultText(gameWith({ kind, state: 'finished', result }))).toBe(text);
});

test('who only watches is told so, and an invitation that nobody took names nobody', () => {
  expect(metaText(gameWith({ me: null }))).toBe('Ann vs Ben · Move 3 · you are watching');
  expect(metaText(gameWith({ opponent: null, moveCount: 0 }))).toBe('Ann vs first to join · Move 0');
});
